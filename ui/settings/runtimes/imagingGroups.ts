/** R packages for people's own code on images and signals; each is explained under `config.imagens.pkg`. */
export const IMAGING_GROUPS = [
  {
    title: 'config.imagens.grupo.volumes.titulo',
    icon: '🧠',
    intro: 'config.imagens.grupo.volumes.intro',
    packages: [
      { name: 'RNifti', slug: 'rnifti' },
      { name: 'oro.nifti', slug: 'oro_nifti' },
      { name: 'oro.dicom', slug: 'oro_dicom' },
      { name: 'divest', slug: 'divest' },
    ],
  },
  {
    title: 'config.imagens.grupo.sinais.titulo',
    icon: '〰️',
    intro: 'config.imagens.grupo.sinais.intro',
    packages: [
      { name: 'R.matlab', slug: 'r_matlab' },
      { name: 'freesurferformats', slug: 'freesurferformats' },
      { name: 'gifti', slug: 'gifti' },
      { name: 'edfReader', slug: 'edfreader' },
      { name: 'fields', slug: 'fields' },
      { name: 'misc3d', slug: 'misc3d' },
    ],
  },
  {
    title: 'config.imagens.grupo.redes.titulo',
    icon: '🤖',
    intro: 'config.imagens.grupo.redes.intro',
    packages: [
      { name: 'torch', slug: 'torch' },
      { name: 'luz', slug: 'luz' },
      { name: 'torchvision', slug: 'torchvision' },
    ],
  },
] as const

/** Those that also need the native torch library, a large download of its own. */
export const TORCH_PACKAGES: ReadonlySet<string> = new Set(['torch', 'luz', 'torchvision'])
