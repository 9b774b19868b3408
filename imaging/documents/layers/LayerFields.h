// The fields of a layer record behind its head, in the order in which they are stored.
#pragma once

#include "imaging/documents/layers/RecordStream.h"
#include "imaging/layers/Layer.h"

void IENTransferProperties(TIENStream& stream, TIELayer& layer); // those of every kind
void IENTransferContent(TIENStream& stream, TIELayer& layer); // of its kind, up to the pixels
void IENReadLegacyProperties(TIENStream& stream, TIELayer& layer); // files before there were kinds
