// A file list with its visible columns, written to a file.
#pragma once

#include <QByteArray>
#include <QString>

class TFileList;

enum TListingForm : uint8_t { lfHtml, lfUnicode, lfRtf, lfCsv, lfText }; // in the order of the dialog's filters

QString ListingFileName(const QString& chosen, TListingForm form);
[[nodiscard]] bool CompleteListing(TFileList& list, const QString& title); // reads what it lacks; false: stopped
QByteArray ListingContent(const TFileList& list, TListingForm form);

void SaveContent(TFileList& list); // asks for the name and the form
