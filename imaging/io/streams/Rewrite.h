// Replaces the content of a file or stream by what is made from it. After false it is as it was.
#pragma once

#include "imaging/bitmap/Progress.h"

// The input stands at the old content. The output is empty, readable and seekable.
using TIERewriter = std::function<bool(QIODevice& input, QIODevice& output)>;

[[nodiscard]] bool IERewriteFile(const QString& fileName, const TProgressRec& progress, const TIERewriter& rewrite);
// From the stream's position, which stays, to its end. Only a buffer or a file can become shorter.
[[nodiscard]] bool IERewriteStream(QIODevice& stream, const TProgressRec& progress, const TIERewriter& rewrite);
