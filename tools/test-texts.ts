import { readCatalogue } from '../main/app/catalogues'
import { readCataloguesWith } from '../shared/i18n/catalogue'

// Tests of the interface have no page that would fetch the texts.
readCataloguesWith(readCatalogue)
