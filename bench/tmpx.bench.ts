/*
 * Reads windows of 30 seconds from one recording under five filter settings and writes the mean
 * times to a text file. The recording has to be in the folder already.
 */
import { readRecordingWindow } from '../main/signals'
import { writeFileSync } from 'node:fs'
const folder='/tmp/recordings/speed'
export default [{name:'x',beside:'x',runs:1,theirs:()=>1,ours:async()=>{
  const channels=Array.from({length:20},(_, i)=>i)
  const lines=channels.map((index)=>({index,less:null,isFiltered:true}))
  // Each read starts 0.1 s later, from 30 to 39.9 s for 100 reads. A null `f` leaves the montage
  // out, while an object of nulls still sends it without a filter.
  const go=async(f:any,n=100)=>{const a=process.cpuUsage();const t=performance.now();for(let i=0;i<n;i++){
    const r=await readRecordingWindow({path:`${folder}/s250.vhdr`,startSeconds:30+i/10,durationSeconds:30,channels,maxPoints:4000,...(f&&{montage:{lines,average:[],filters:f}})} as any); if(!r.ok) throw new Error(r.error)}
    // cpuUsage counts microseconds for the whole process, hence the 1000.
    const b=process.cpuUsage(a); return [(performance.now()-t)/n, b.user/1000/n, b.system/1000/n].map(x=>x.toFixed(2)).join(' ')}
  // Warms up; its times are dropped.
  await go({passaAlta:0.5,passaBaixa:40,notch:60},20)
  const out=[ 'plain '+await go(null), 'none '+await go({passaAlta:null,passaBaixa:null,notch:null}),'hp '+await go({passaAlta:.5,passaBaixa:null,notch:null}),'lp '+await go({passaAlta:null,passaBaixa:40,notch:null}),'all '+await go({passaAlta:0.5,passaBaixa:40,notch:60})]
  writeFileSync('/tmp/recordings/cpu.txt', out.join('\n')+'\n')
}}]
