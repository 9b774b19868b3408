#include "suite/application/Extensions.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"

#include <gtest/gtest.h>

TEST(Extensions, WhatEditorSavesAndReadsIsListed)
{
    for (const TIEFormat& format : IEFormats())
        if (format.PlaceToSave > 0 && IEFileFormatInfoOf(format.FileType)->CanRead())
            for (const QString& extension : ExtensionsOf({ format.FileType }, true))
                EXPECT_TRUE(ImageExtensions().contains(extension)) << qPrintable(extension);
}
