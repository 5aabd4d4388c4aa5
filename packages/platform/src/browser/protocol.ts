/** The commands of the browser's remote protocol that Velmora uses: what each takes and what it answers. */
export interface Commands {
  'Browser.close': [Empty, Empty]
  'Browser.getVersion': [Empty, { readonly product: string }]
  'Browser.getWindowForTarget': [Empty, { readonly windowId: number; readonly bounds: WindowBounds }]
  'Browser.grantPermissions': [{ readonly permissions: readonly string[] }, Empty]
  'Browser.setContentsSize': [
    { readonly windowId: number; readonly width: number; readonly height: number },
    Empty,
  ]
  'Browser.setDownloadBehavior': [{ readonly behavior: 'deny' }, Empty]
  'Browser.setWindowBounds': [{ readonly windowId: number; readonly bounds: WindowBounds }, Empty]
  'Emulation.setDefaultBackgroundColorOverride': [{ readonly color: Colour }, Empty]
  'Emulation.clearDeviceMetricsOverride': [Empty, Empty]
  'Emulation.setDeviceMetricsOverride': [
    {
      readonly width: number
      readonly height: number
      readonly deviceScaleFactor: number
      readonly scale: number
      readonly mobile: boolean
    },
    Empty,
  ]
  'Emulation.setEmulatedMedia': [
    { readonly features: readonly { readonly name: string; readonly value: string }[] },
    Empty,
  ]
  'Emulation.setFocusEmulationEnabled': [{ readonly enabled: boolean }, Empty]
  'Fetch.enable': [{ readonly patterns: readonly { readonly urlPattern: string }[] }, Empty]
  'Fetch.continueRequest': [{ readonly requestId: string; readonly interceptResponse?: boolean }, Empty]
  'Fetch.continueResponse': [
    {
      readonly requestId: string
      readonly responseCode?: number
      readonly responseHeaders?: readonly HttpHeader[]
    },
    Empty,
  ]
  'Fetch.failRequest': [{ readonly requestId: string; readonly errorReason: string }, Empty]
  'Fetch.fulfillRequest': [
    {
      readonly requestId: string
      readonly responseCode: number
      readonly responseHeaders: readonly HttpHeader[]
      readonly body: string
    },
    Empty,
  ]
  'Input.dispatchMouseEvent': [{ readonly type: 'mouseMoved'; readonly x: number; readonly y: number }, Empty]
  'Inspector.enable': [Empty, Empty]
  'Page.addScriptToEvaluateOnNewDocument': [{ readonly source: string }, Empty]
  'Page.bringToFront': [Empty, Empty]
  'Page.captureScreenshot': [{ readonly format: 'png' }, { readonly data: string }]
  'Page.crash': [Empty, Empty]
  'Page.enable': [Empty, Empty]
  'Page.handleJavaScriptDialog': [{ readonly accept: boolean }, Empty]
  'Page.stopLoading': [Empty, Empty]
  'Page.navigate': [{ readonly url: string }, { readonly errorText?: string }]
  'Page.resetNavigationHistory': [Empty, Empty]
  'Runtime.addBinding': [{ readonly name: string }, Empty]
  'Runtime.callFunctionOn': [
    {
      readonly functionDeclaration: string
      readonly objectId: string
      readonly arguments: readonly { readonly value: string | boolean }[]
    },
    Empty,
  ]
  'Runtime.enable': [Empty, Empty]
  'Runtime.evaluate': [
    {
      readonly expression: string
      readonly contextId?: number
      readonly userGesture?: boolean
      readonly awaitPromise?: boolean
      readonly returnByValue?: boolean
      readonly allowUnsafeEvalBlockedByCSP?: boolean
    },
    {
      readonly result: { readonly value?: unknown; readonly objectId?: string }
      readonly exceptionDetails?: {
        readonly text: string
        readonly exception?: { readonly description?: string }
      }
    },
  ]
  'Target.closeTarget': [{ readonly targetId: string }, Empty]
  'Target.setAutoAttach': [
    {
      readonly autoAttach: boolean
      readonly waitForDebuggerOnStart: boolean
      readonly flatten: boolean
      readonly filter: readonly { readonly type: string }[]
    },
    Empty,
  ]
  'Target.setDiscoverTargets': [
    { readonly discover: boolean; readonly filter: readonly { readonly type: string }[] },
    Empty,
  ]
}

export interface Events {
  'Fetch.requestPaused': PausedRequest
  'Inspector.targetCrashed': Empty
  'Page.frameClearedScheduledNavigation': { readonly frameId: string }
  'Page.frameNavigated': {
    readonly frame: {
      readonly id: string
      readonly parentId?: string
      readonly url: string
      readonly urlFragment?: string
      /** What an error page stands for. */
      readonly unreachableUrl?: string
    }
  }
  'Page.frameRequestedNavigation': {
    readonly frameId: string
    readonly reason: string
    readonly url: string
    readonly disposition: string
  }
  'Page.javascriptDialogOpening': { readonly type: string }
  'Page.loadEventFired': Empty
  'Page.navigatedWithinDocument': { readonly frameId: string; readonly url: string }
  'Page.windowOpen': { readonly url: string }
  'Runtime.bindingCalled': { readonly payload: string; readonly executionContextId: number }
  'Runtime.executionContextCreated': {
    readonly context: {
      readonly id: number
      readonly origin: string
      readonly auxData: { readonly frameId: string }
    }
  }
  'Runtime.executionContextDestroyed': { readonly executionContextId: number }
  'Runtime.executionContextsCleared': Empty
  'Target.attachedToTarget': {
    readonly sessionId: string
    readonly targetInfo: { readonly targetId: string; readonly type: string; readonly url: string }
  }
  'Target.detachedFromTarget': { readonly sessionId: string }
  'Target.targetCreated': { readonly targetInfo: { readonly targetId: string; readonly url: string } }
}

export interface PausedRequest {
  readonly requestId: string
  readonly frameId: string
  readonly resourceType: string
  readonly request: { readonly method: string; readonly url: string }
  readonly redirectedRequestId?: string
  /** These two are there when the answer has come, or has failed to. */
  readonly responseStatusCode?: number
  readonly responseErrorReason?: string
  readonly responseHeaders?: readonly HttpHeader[]
}

export interface HttpHeader {
  readonly name: string
  readonly value: string
}

export interface WindowBounds {
  readonly left?: number
  readonly top?: number
  readonly width?: number
  readonly height?: number
  readonly windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

export interface Colour {
  readonly r: number
  readonly g: number
  readonly b: number
}

type Empty = Readonly<Record<string, never>>
