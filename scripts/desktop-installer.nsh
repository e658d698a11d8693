; Lists Parvela among the programs that Windows offers for PDF files in its settings under "Standard-Apps".

!macro customInstall
  WriteRegStr SHELL_CONTEXT "Software\Parvela\Capabilities" "ApplicationName" "Parvela"
  WriteRegStr SHELL_CONTEXT "Software\Parvela\Capabilities" "ApplicationDescription" "PDF-Werkbank, die alles auf dem eigenen Gerät erledigt"
  WriteRegStr SHELL_CONTEXT "Software\Parvela\Capabilities\FileAssociations" ".pdf" "Parvela.PDF"
  WriteRegStr SHELL_CONTEXT "Software\RegisteredApplications" "Parvela" "Software\Parvela\Capabilities"
!macroend

!macro customUnInstall
  DeleteRegValue SHELL_CONTEXT "Software\RegisteredApplications" "Parvela"
  DeleteRegKey SHELL_CONTEXT "Software\Parvela"
!macroend
