// The transfer syntaxes of DICOM PS3.5, section 10, that have a name here.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

#include <QByteArray>

#include <optional>

const char* IEDicomSyntaxUID(TIEDicomCompression compression);
std::optional<TIEDicomCompression> IEDicomCompressionOf(const QByteArray& uid);
