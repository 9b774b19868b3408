// A picture made ready for the player: loaded, turned, fitted and measured. Works on any thread.
#pragma once

#include "carrowby/options/Options.h"
#include "platform/FileId.h"
#include "suite/metadata/PictureFile.h"

#include <QImage>

#include <atomic>

// In pixels of the screen, by the shape of the picture.
struct TTargetSizes
{
    QSize Landscape, Portrait;
    qreal PixelRatio = 1;

    bool operator==(const TTargetSizes&) const = default;
};

struct TTurn
{
    bool Upright = false; // as its EXIF orientation says
    TRotateBy Portrait = rbLeaveAlone, Landscape = rbLeaveAlone; // then by its shape
    int Quarters = 0; // and then by so many, counter-clockwise

    bool operator==(const TTurn&) const = default;
};

enum TSmallImages : uint8_t { siKeep, siFit, siFill };
enum TMeasuredColor : uint8_t { mcNone, mcAverage, mcDominant };

struct TSlideWish
{
    QString Path;
    TTargetSizes Target;
    TTurn Turn = {};
    TSmallImages Small = siKeep;
    TMeasuredColor Measure = mcNone;
    QString Mask = {}; // of the line of information
    QString Position = {}; // "3 / 12"
    TFileStamp File = {}; // a picture prepared earlier is made anew when its file has changed
    bool IsForDesktop = false; // which knows neither colour profiles nor transparency

    bool operator==(const TSlideWish&) const = default;
};

struct TSlide
{
    TSlideWish Wish;
    TPictureFile File;
    QImage Picture; // null after a failure
    QSize Size; // of the file's picture, turned
    QByteArray Look; // of a file whose picture was turned by a command
    int Quarters = 0; // by which it was turned, counter-clockwise, after it stood upright
    int32_t DominantColor = 0;
    QString Info; // the mask, expanded
    QString Failure, Reason;
};

TSlide PrepareSlide(const TSlideWish& wish, const std::atomic<bool>& stop); // never raises
QSize FitImageToPlayer(QSize image, QSize target, TSmallImages small);
