// What cameras with a list of known faces or of places write into their maker notes.
#pragma once

class TIOParams;

void IEForgetMakersPeople(TIOParams& params); // whom the camera has recognised
void IEForgetMakersPlace(TIOParams& params); // the names of where it was
