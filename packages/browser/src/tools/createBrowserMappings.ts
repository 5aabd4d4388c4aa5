import { answerDialog, savePdf, uploadFiles } from './answeringTools.ts'
import { type BrowserMapping, defineMapping, type ToolSetting } from './browserTool.ts'
import { chooseOption, fillForm, typeText } from './enteringTools.ts'
import { goBack, manageTabs, openPage } from './openingTools.ts'
import { click, drag, hover, pressKey } from './pressingTools.ts'
import { readConsole, readPage, takeScreenshot, waitForPage } from './readingTools.ts'

/** The browser's tools, in the order in which models see them. */
export function createBrowserMappings(setting: ToolSetting): readonly BrowserMapping[] {
  return [
    openPage,
    goBack,
    readPage,
    takeScreenshot,
    readConsole,
    waitForPage,
    manageTabs,
    click,
    typeText,
    fillForm,
    chooseOption,
    hover,
    drag,
    pressKey,
    uploadFiles,
    answerDialog,
    savePdf,
  ].map(tool => defineMapping(setting, tool(setting)))
}
