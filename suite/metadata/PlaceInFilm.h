// Where a film was taken, as phones write it into those that they put behind a photo.
#pragma once

#include <QByteArray>

// Blanks it, from there to the end. All else keeps its place.
void BlankPlaceInFilm(QByteArray& bytes, qsizetype from);
