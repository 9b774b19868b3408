// What a TIFF page says beside its pixels and their colours.
#pragma once

class TIETIFFIFDWriter;
class TIOParams;
struct TTIFFDirectory;

void IEDescribeTIFFPage(TIETIFFIFDWriter& directory, TIOParams& params);

// A page that stays as it is stored takes on what `params` say otherwise than `was`, the record that was read from it.
void IEChangeTIFFDescription(TTIFFDirectory& page, TIOParams& was, TIOParams& params);
