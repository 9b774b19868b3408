// Joins the pictures of a window that is scrolled down step by step. What doesn't move in it, bars above and below and
// the scroll bar, is there once.
#pragma once

#include <QImage>

#include <optional>

struct TSeam
{
    int Shift; // how far the content has moved up
    int Row; // of the later picture: from here down it takes the earlier one's place
};

// Nothing when no content has moved up. With `wholePages`, content that is all new counts as the next page.
std::optional<TSeam> FindSeam(const QImage& before, const QImage& after, bool wholePages = false);

class TStitcher
{
public:
    explicit TStitcher(const QImage& first);

    bool Add(const QImage& next, bool wholePages); // false: it shows nothing further down
    bool HasGrown() const { return fPieces.size() > 1; }
    QSize Size() const { return { fLast.width(), fTop + fLast.height() }; }
    QImage Result() const;

private:
    QImage fLast;
    int fTop = 0; // of the last picture in the result
    std::vector<std::pair<int, QImage>> fPieces; // by their top
};
