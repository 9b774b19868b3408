#include "imaging/io/tiff/TagsHandler.h"

void TIETagsHandler::Clear()
{
    *this = TIETagsHandler();
}
