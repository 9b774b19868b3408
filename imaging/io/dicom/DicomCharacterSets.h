// Texts in the character sets of DICOM PS3.3, C.12.1.1.2. `characterSet` is the value of (0008,0005).
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

constexpr char IEDicomUTF8[] = "ISO_IR 192";

QString IEDicomDecodeText(const QByteArray& bytes, const QString& characterSet);
// Nothing when the text can't be said in the set that a value starts in.
std::optional<QByteArray> IEDicomEncodeText(const QString& text, const QString& characterSet);
