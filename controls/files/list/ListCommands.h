// What users do with the selected files of a list. Errors are shown.
#pragma once

class TFileList;

void CopySelected(const TFileList& list);
void CutSelected(const TFileList& list);
void PasteInto(TFileList& list); // into the folder shown
void DeleteSelected(TFileList& list, bool permanently = false); // to the trash, or for good after a question
void MakeFolderIn(TFileList& list); // and edits its name
