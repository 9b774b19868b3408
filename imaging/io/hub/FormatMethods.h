// A method for each format and direction, LoadFromFilePNG and the like: the general ones with a file type.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

#define IE_LOADING_METHODS(Name, fileType)                                                                             \
    bool LoadFromFile##Name(const QString& fileName)                                                                   \
    {                                                                                                                  \
        return LoadFromFile(fileName, int(fileType));                                                                  \
    }                                                                                                                  \
    bool LoadFromStream##Name(QIODevice& stream)                                                                       \
    {                                                                                                                  \
        return LoadFromStream(stream, int(fileType));                                                                  \
    }

#define IE_SAVING_METHODS(Name, fileType)                                                                              \
    [[nodiscard]] bool SaveToFile##Name(const QString& fileName)                                                       \
    {                                                                                                                  \
        return SaveToFile(fileName, int(fileType));                                                                    \
    }                                                                                                                  \
    [[nodiscard]] bool SaveToStream##Name(QIODevice& stream)                                                           \
    {                                                                                                                  \
        return SaveToStream(stream, int(fileType));                                                                    \
    }

#define IE_FORMAT_METHODS(Name, fileType) IE_LOADING_METHODS(Name, fileType) IE_SAVING_METHODS(Name, fileType)

// Of the multi-frame hub.
#define IE_FRAME_SAVING_METHODS(Name, fileType)                                                                        \
    [[nodiscard]] bool SaveToFile##Name(const QString& fileName, bool selectedOnly = false)                            \
    {                                                                                                                  \
        return SaveToFile(fileName, int(fileType), selectedOnly);                                                      \
    }                                                                                                                  \
    [[nodiscard]] bool SaveToStream##Name(QIODevice& stream, bool selectedOnly = false)                                \
    {                                                                                                                  \
        return SaveToStream(stream, int(fileType), selectedOnly);                                                      \
    }
