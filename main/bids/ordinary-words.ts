/**
 * Words that places and comments share with what scanners and their operators write of a series, without accents. They
 * tell nobody apart. Abbreviations of two letters among them are no initials either.
 */
export const ORDINARY_WORDS = new Set(
  `a ad adc al an ap are as asl at ax axi axial b bh blade body bold bolus brain breath bvalue c cabeca cardiac cbf cbv
   cerebral cerebro cerebrum cervical cine cisternas clinica clinical clinico coil com con contrast contraste control
   controle cor coronal corpo corte cortes cranial cranio cranium ct d da das de default del delayed der di diff difusao
   diffusion dir direction dirs dis do dorsal dos dt dti dual dwi dynamic e early echo eco ecos el em en encefalo ep epi
   epi2d es et exam exame examen exp exploracao fa fase fat fast fc fe fb fh fid field fieldmap fl flair flash flow fmap
   fmri for fov fr from fs fse full functional funcional gd ge gr gradient gradiente gre haste head hf high hires hr ii
   iii im imagem imagen image images imaging in inflow inv inversion ip ir is isis iso isotropic iv joelho knee la las
   late left less lh line lo loc localizador localizer long lombar low lr lumbar lumbosacral lumbosacra magnetica
   magnetic magnitude map mapa mapas mb md me medular memory mean mip mm moco mosaic motor mp mpr mprage mr mra mri ms mt
   multi multiband n na nd neck neuro neurologia neurology neurorradiologia neuroradiology no noise nome non norm not
   ns nuclear o ob of oblique obl off on op or os paciente pac para pasl patient paradigma pc pcasl pd pe pelvis per
   perf perfusao perfusion pescoco pet phase phantom physio plane plano por pos post pre pressao projeto project proton
   protocol protocolo protocols pulse pa qa quick r radiologia radiology raw rec rede ref reference referencia repetir
   repeat research resonance resonancia ressonancia rest resting rf rh right rl rm rmn routine rotina run rs rx s sag
   sagital sagittal scan scanner scout se sem sense sequence sequencia series serie session sessao set short shim si
   single sin slice slices sms sn so space sp spair spectroscopy spectro spin spine spgr spoiled stack standard
   state static stir stroke study estudo estudio sub sum survey sw swi t te ref test teste task tarefa tc tfe tfl the
   thin three ti time tir tirm to tof torax tr trace tracew transversal tra tse tumor turbo um una und unit up ute
   vascular vein venous vibe view vista vol volume von w water wave weighted whole with without x y z
   and de la escola faculdade faculty school center centre centro city clinic cidade department departamento depto dept
   diagnostico diagnostic diagnostics diagnosis estado federal fundacao foundation group grupo hospital imagem
   institute instituto lab laboratorio laboratory medical medica medicina medicine municipal nacional national norte
   north publico research rua avenida av rede saude health santa santo sao service servico servicio setor state street
   st road south sul unidade universidade university universitario universidad university inpatient outpatient
   ambulatorio internado stable estavel none normal yes`.split(/\s+/),
)
