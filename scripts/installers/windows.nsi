; Installs Velmora for one user, without questions and without an administrator. A newer version is put beside the
; running one first; only then that ends, and what is in the folder changes places. Whatever fails, the version that was
; there is there afterwards, and opens again.
;
;   /S            shows nothing
;   --force-run   opens Velmora when done, also with /S
;
; windows.mjs gives the names in capitals that aren't defined here.

Target amd64-unicode
SetCompressor /SOLID ${COMPRESSION}
!if ${COMPRESSION} == lzma
  SetCompressorDictSize 64
!endif

!include FileFunc.nsh
!include LogicLib.nsh
!include Win\COM.nsh
!include Win\Propkey.nsh
!include WinMessages.nsh

!define REMOVAL "Software\Microsoft\Windows\CurrentVersion\Uninstall\Velmora"
!define STARTS "Software\Microsoft\Windows\CurrentVersion\Run"
; The window by which a running Velmora hears of the session's end.
!define MESSAGE_WINDOW "VelmoraMessages"
!define READ_PROCESS 0x1000
!define ALREADY_EXISTS 183
!define MENU_ENTRY "$SMPROGRAMS\Velmora.lnk"
; As Velmora's windows name their application.
!define IDENTITY "com.velmora.desktop"

Name "Velmora"
OutFile "${OUTPUT}"
Icon "${ICON}"
UninstallIcon "${ICON}"
InstallDir "$LOCALAPPDATA\Programs\Velmora"
RequestExecutionLevel user
ManifestDPIAware true
BrandingText " "
!ifdef SIGNER
  !uninstfinalize '"${SIGNER}" "%1"' = 0
!endif
AutoCloseWindow true
ShowInstDetails nevershow
ShowUninstDetails nevershow
VIProductVersion "${NUMBERS}.0"
VIAddVersionKey ProductName "Velmora"
VIAddVersionKey FileDescription "Velmora Setup"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey ProductVersion "${VERSION}"
VIAddVersionKey LegalCopyright "Velmora"
VIAddVersionKey UpdateSource "${UPDATE_SOURCE}"

Page instfiles
UninstPage instfiles

Function .onInit
  ; No other folder is named, since all that is in it would go.
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\Velmora"
  ; Opened twice, one would take away what the other has just put there.
  System::Call 'kernel32::CreateMutexW(p 0, i 0, w "VelmoraSetup") p .r1 ?e'
  Pop $0
  ${If} $0 = ${ALREADY_EXISTS}
    Quit
  ${EndIf}
FunctionEnd

Section
  ; Left by an installation that was cut off, or because somebody still used it.
  RMDir /r "$INSTDIR\next"
  RMDir /r "$INSTDIR\before"
  SetOutPath "$INSTDIR\next"
  ClearErrors
  File /r "${SOURCE}\*"
  WriteUninstaller "$INSTDIR\next\Uninstall.exe"
  ; Whoever works in a folder keeps it from being moved; this holds for the shortcut and for Velmora, too.
  SetOutPath "$PROFILE"
  ${If} ${Errors}
    Abort "There is not enough room for Velmora."
  ${EndIf}

  Call EndVelmora
  Call ChangePlaces
  ${If} $R2 != ""
    Abort "$INSTDIR\$R2 is in use. Restart Windows, then try again."
  ${EndIf}

  CreateShortcut "${MENU_ENTRY}" "$INSTDIR\Velmora.exe" '"$INSTDIR\dist\main\main.js"'
  Call IdentifyMenuEntry
  WriteRegStr HKCU "${REMOVAL}" DisplayName "Velmora"
  WriteRegStr HKCU "${REMOVAL}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${REMOVAL}" DisplayIcon "$INSTDIR\Velmora.exe"
  WriteRegStr HKCU "${REMOVAL}" Publisher "Velmora"
  WriteRegStr HKCU "${REMOVAL}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${REMOVAL}" UninstallString '"$INSTDIR\Uninstall.exe"'
  WriteRegStr HKCU "${REMOVAL}" QuietUninstallString '"$INSTDIR\Uninstall.exe" /S'
  WriteRegDWORD HKCU "${REMOVAL}" EstimatedSize ${KILOBYTES}
  WriteRegDWORD HKCU "${REMOVAL}" NoModify 1
  WriteRegDWORD HKCU "${REMOVAL}" NoRepair 1
SectionEnd

; Lets Velmora's windows appear in the place of this entry once it is pinned to the taskbar, and not beside it.
Function IdentifyMenuEntry
  !insertmacro ComHlpr_CreateInProcInstance ${CLSID_ShellLink} ${IID_IShellLink} r0 ""
  ${If} $0 P= 0
    Return
  ${EndIf}
  ${IUnknown::QueryInterface} $0 '("${IID_IPersistFile}",.r1)'
  ${IUnknown::QueryInterface} $0 '("${IID_IPropertyStore}",.r2)'
  ${If} $1 P<> 0
  ${AndIf} $2 P<> 0
    ${IPersistFile::Load} $1 '("${MENU_ENTRY}",${STGM_READWRITE})'
    System::Call '*${SYSSTRUCT_PROPERTYKEY}(${PKEY_AppUserModel_ID})p.r3'
    System::Call '*(&w64 "${IDENTITY}")p.r4'
    System::Call '*${SYSSTRUCT_PROPVARIANT}(${VT_LPWSTR},,p r4)p.r5'
    ${IPropertyStore::SetValue} $2 '($3,$5)'
    ${IPropertyStore::Commit} $2 ""
    ${IPersistFile::Save} $1 '("${MENU_ENTRY}",1)'
    System::Free $3
    System::Free $4
    System::Free $5
  ${EndIf}
  !insertmacro ComHlpr_SafeRelease $2
  !insertmacro ComHlpr_SafeRelease $1
  ${IUnknown::Release} $0 ""
FunctionEnd

Function .onInstSuccess
  Call OpenVelmora
FunctionEnd

Function .onInstFailed
  RMDir /r "$INSTDIR\next"
  Call OpenVelmora
FunctionEnd

Function OpenVelmora
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "--force-run" $1
  ${If} ${Silent}
  ${AndIf} ${Errors}
    Return
  ${EndIf}
  IfFileExists "$INSTDIR\Velmora.exe" 0 +2
    Exec '"$INSTDIR\Velmora.exe" "$INSTDIR\dist\main\main.js"'
FunctionEnd

; Puts what is in "next" in the place of the installed version. Where that can't be done, leaves it as it was and names in
; $R2 what was in the way.
Function ChangePlaces
  CreateDirectory "$INSTDIR\before"
  StrCpy $R0 "$INSTDIR"
  StrCpy $R1 "$INSTDIR\before"
  Call MoveAll
  ${If} $R2 == ""
    StrCpy $R0 "$INSTDIR\next"
    StrCpy $R1 "$INSTDIR"
    Call MoveAll
  ${EndIf}
  ${If} $R2 == ""
    RMDir "$INSTDIR\next"
    RMDir /r "$INSTDIR\before"
  ${Else}
    StrCpy $R3 $R2
    StrCpy $R0 "$INSTDIR\before"
    StrCpy $R1 "$INSTDIR"
    Call MoveAll
    RMDir "$INSTDIR\before"
    StrCpy $R2 $R3
  ${EndIf}
FunctionEnd

; Moves everything in the folder $R0 into the folder $R1, in place of what has the same name there. What can't be moved is
; tried for ten seconds, since a virus scanner may still look at it, and then named in $R2. That is empty otherwise.
Function MoveAll
  ${ForEach} $R9 1 20 + 1
    StrCpy $R2 ""
    FindFirst $0 $1 "$R0\*"
    ${DoUntil} $1 == ""
      ${If} $1 != "."
      ${AndIf} $1 != ".."
      ${AndIf} $1 != "next"
      ${AndIf} $1 != "before"
        RMDir /r "$R1\$1"
        Delete "$R1\$1"
        ClearErrors
        Rename "$R0\$1" "$R1\$1"
        ${If} ${Errors}
          StrCpy $R2 $1
        ${EndIf}
      ${EndIf}
      FindNext $0 $1
    ${Loop}
    FindClose $0
    ${If} $R2 == ""
      ${Break}
    ${EndIf}
    Sleep 500
  ${Next}
FunctionEnd

; Asks a Velmora that runs from this folder to end as at the end of the session, and waits for it. After half a minute
; it is ended.
!macro EndVelmora un
Function ${un}EndVelmora
  StrCpy $R9 0
  ${Do}
    StrCpy $0 0
    ${Do}
      FindWindow $0 "${MESSAGE_WINDOW}" "" 0 $0
      ${If} $0 = 0
        ${ExitDo}
      ${EndIf}
      System::Call 'user32::GetWindowThreadProcessId(p r0, *i .r1)'
      System::Call 'kernel32::OpenProcess(i ${READ_PROCESS}, i 0, i r1) p .r2'
      System::Call 'kernel32::QueryFullProcessImageNameW(p r2, i 0, w .r3, *i ${NSIS_MAX_STRLEN})'
      System::Call 'kernel32::CloseHandle(p r2)'
      ${If} $3 == "$INSTDIR\Velmora.exe"
        SendMessage $0 ${WM_QUERYENDSESSION} 0 0 /TIMEOUT=5000
        SendMessage $0 ${WM_ENDSESSION} 1 0 /TIMEOUT=5000
      ${EndIf}
    ${Loop}
    ; A program that runs can't be written to.
    ClearErrors
    IfFileExists "$INSTDIR\Velmora.exe" 0 ended
    FileOpen $1 "$INSTDIR\Velmora.exe" a
    IfErrors +3
      FileClose $1
      Goto ended
    IntOp $R9 $R9 + 1
    ${If} $R9 = 60
      nsExec::Exec 'taskkill /F /IM Velmora.exe'
    ${EndIf}
    Sleep 500
  ${LoopUntil} $R9 > 70
  ended:
  ClearErrors
FunctionEnd
!macroend
!insertmacro EndVelmora ""
!insertmacro EndVelmora "un."

Function un.onInit
  ; Moved to another folder, it would remove that.
  ReadRegStr $0 HKCU "${REMOVAL}" InstallLocation
  StrCmp $0 $INSTDIR +2
    Quit
  MessageBox MB_YESNO|MB_ICONQUESTION "Remove Velmora from this computer?" /SD IDYES IDYES +2
    Quit
FunctionEnd

Section Uninstall
  Call un.EndVelmora
  SetOutPath "$TEMP"
  StrCpy $R0 "$INSTDIR"
  Call un.Remove
  Delete "${MENU_ENTRY}"
  DeleteRegKey HKCU "${REMOVAL}"
  DeleteRegValue HKCU "${STARTS}" "velmora"

  MessageBox MB_YESNO|MB_ICONQUESTION|MB_DEFBUTTON2 \
    "Delete your tasks, settings and downloaded models, too? They can't be brought back." /SD IDNO IDNO done
    StrCpy $R0 "$APPDATA\Velmora"
    Call un.Remove
    StrCpy $R0 "$LOCALAPPDATA\Velmora"
    Call un.Remove
  done:
SectionEnd

; Removes the folder $R0. The browser that showed Velmora's windows may still be closing.
Function un.Remove
  ${ForEach} $R9 1 20 + 1
    RMDir /r "$R0"
    ${IfNot} ${FileExists} "$R0"
      ${Break}
    ${EndIf}
    Sleep 500
  ${Next}
FunctionEnd
