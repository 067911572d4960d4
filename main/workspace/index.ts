/** Projects and their files: what a file is, what a table holds, where a project lies. */
export { parseBidsEntities } from './bids-entities'
export { scanBids } from './bids-scan'
export { classifyFile } from './classify'
export { listFiles, statFile } from './list-files'
export { createProject, importProject, listProjects, readProjects, removeProject } from './projects'
export { gravarArquivo } from './save-file'
export { isNumericLiteral, readCells, readTable, readTableStart, type TableStart } from './table'
export { readText } from './text'
