// The pages of a file, or the pictures of a folder, as thumbnails.
//
//     grid.Clear();
//     grid.OnGetTexts = [&](int i) { return TFrameTexts { .Top = tr("Image %1").arg(i) }; };
//     if (grid.MIO().LoadFromFileAuto(path))
//         grid.SetSelectedImage(0);
//     connect(&grid, &TZidarUdMView::ImageSelect, [&](int i) { grid.CopyToIEBitmap(i, view.CurrentBitmap()); });
//
// Pages of documents and files of a folder are decoded when they come into view or are asked for, so a long file is
// there at once. Indexes outside the list change nothing and answer nothing.
#pragma once

#include "controls/framegrid/FrameLayout.h"
#include "controls/framegrid/FrameThumbnails.h"
#include "imaging/io/multiframe/MultiFrameIO.h"

#include <QAbstractScrollArea>
#include <QHash>
#include <QSet>
#include <QTimer>

class TZidarUdProc;

enum TIEMDisplayMode : uint8_t { mdGrid, mdSingle };
enum TIESeek : uint8_t { iskLeft, iskRight, iskUp, iskDown, iskFirst, iskLast, iskPagDown, iskPagUp };

class TZidarUdMView : public QAbstractScrollArea, public TIEIOMView
{
    Q_OBJECT

public:
    explicit TZidarUdMView(QWidget* parent = nullptr);
    ~TZidarUdMView() override;

    TZidarUdMIO& MIO() { return fMIO; }
    TZidarUdProc& Proc(); // works on the selected frame, whichever that is
    TIEMultiBitmap& IEMBitmap() { return fFrames; } // call Update() after changes

    // ---- The list
    int ImageCount() const { return fFrames.Count(); }
    void InsertImage(int index); // an empty frame, which is selected
    void InsertImageEx(int index); // the selection stays
    int AppendImage(const TIEBitmap& bitmap);
    void DeleteImage(int index); // in place of the selected frame its neighbour is selected
    void MoveImage(int index, int destination); // a selected frame stays selected
    void Clear();
    void FillFromDirectory(const QString& folder); // adds the pictures there, by name
    bool LoadOnDemand = true; // false: the hub decodes all pages at once

    // ---- One frame
    void SetImage(int index, const TIEBitmap& bitmap); // a copy; the frame keeps its record
    void SetImage(int index, int width, int height, TIEPixelFormat format = ie24RGB); // white
    bool SetImageFromFile(int index, const QString& fileName, int sourceImageIndex = 0, int fileType = ioUnknown);
    bool CopyToIEBitmap(int index, TIEBitmap& destination); // false when the frame can't be decoded
    TIEBitmap* GetTIEBitmap(int index); // the frame's own; call UpdateImage after changes
    QSize ImageSize(int index) const;
    int ImageWidth(int index) const { return ImageSize(index).width(); }
    int ImageHeight(int index) const { return ImageSize(index).height(); }
    QString ImageFileName(int index) const;
    int ImageDelayTime(int index) const; // milliseconds, as it plays
    void SetImageDelayTime(int index, int milliseconds);

    // ---- Texts. A line that the first frame's OnGetTexts leaves empty and no frame has been given takes no room.
    TFrameTexts ImageTexts(int index) const;
    void SetImageTopText(int index, const QString& text) { SetText(index, &TFrameTexts::Top, text); }
    void SetImageInfoText(int index, const QString& text) { SetText(index, &TFrameTexts::Info, text); }
    void SetImageBottomText(int index, const QString& text) { SetText(index, &TFrameTexts::Bottom, text); }
    // Asked for the frames in view, for the texts that weren't set: such labels cost nothing and are never stale.
    std::function<TFrameTexts(int index)> OnGetTexts;
    TIEMTruncSide TextTruncSide = iemtsLeft; // of printed texts
    void SetTextBackground(const QColor& color); // invalid: none

    // ---- Selection. None of these sends ImageSelect.
    int SelectedImage() const { return IndexOf(fCurrent); } // -1: none
    void SetSelectedImage(int index); // alone, and scrolled into view
    std::vector<int> MultiSelectedImages() const; // in the order in which they were chosen
    bool IsSelected(int index) const;
    void SelectAll();
    void Deselect() { SetSelectedImage(-1); }
    void SelectSeek(TIESeek where); // stays at the ends
    bool EnableMultiSelect = false;

    // ---- Look
    int ThumbWidth() const { return fThumbSize.width(); }
    int ThumbHeight() const { return fThumbSize.height(); }
    void SetThumbWidth(int width) { SetThumbSize({ width, ThumbHeight() }); }
    void SetThumbHeight(int height) { SetThumbSize({ ThumbWidth(), height }); }
    void SetThumbSize(QSize size); // of the box that pictures are fitted into
    int GridWidth() const { return fGridWidth; }
    void SetGridWidth(int columns); // -1: as many as fit; 0: one row
    void SetSelectionFrame(const QColor& color, int width); // around selected frames; invalid: none
    void SetStretchSmall(bool stretch); // small pictures fill the box too
    void SetEmptyText(const QString& text); // stands in the middle while there are no frames
    QRect ImageRect(int index) const; // its cell, in the viewport
    int ImageAtPos(QPoint position) const; // -1: none
    QSize sizeHint() const override;

    // ---- One frame at a time, and playing: that is the same, with each frame staying for its delay
    TIEMDisplayMode DisplayMode() const { return fPlaying ? mdSingle : fDisplayMode; }
    void SetDisplayMode(TIEMDisplayMode mode);
    int VisibleFrame() const { return std::min(fVisibleFrame, ImageCount() - 1); }
    void SetVisibleFrame(int index);
    bool Playing() const { return fPlaying; }
    void SetPlaying(bool playing);

    // ---- Painting
    void Update(); // every picture anew
    void UpdateImage(int index);
    void LockPaint() { ++fPaintLock; }
    void UnlockPaint();

    TIETask ProgressTask = ietUnknown;

Q_SIGNALS:
    void ImageSelect(int index); // by the user
    void ImageDblClick(int index); // or Enter
    void SelectionChanged(); // by whomever
    void ImageLoaded(int index); // by the hub
    void PlayFrame(int index);
    void KeyPress(QChar key); // a character that the grid has no use for
    void Progress(int percent); // of hub and engine
    void FinishWork();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    TIEMultiBitmap& IOFrames() override { return fFrames; }
    int IOSelectedImage() const override { return SelectedImage(); }
    std::vector<int> IOSelectedImages() const override { return MultiSelectedImages(); }
    bool IOLoadsOnDemand() const override { return LoadOnDemand; }
    void IOSetBottomText(int index, const QString& text) override { SetImageBottomText(index, text); }
    int IOVisibleFrame() const override { return DisplayMode() == mdSingle ? VisibleFrame() : -1; }
    TFrameTexts IOTexts(int index) const override { return ImageTexts(index); }
    TIEGridLook IOLook() const override
    {
        return { fThumbSize, { font().family(), -fontInfo().pixelSize() }, TextTruncSide };
    }
    void IOLockUpdate(bool lock) override { lock ? LockPaint() : UnlockPaint(); }
    void IOFrameInserted(int) override { ListChanged(); }
    void IOImageLoaded(int index) override { Q_EMIT ImageLoaded(index); }
    void SetIOTask(TIETask task) override { ProgressTask = task; }
    void IOFramesChanged() override { Arrange(); }

    bool Has(int index) const { return index >= 0 && index < ImageCount(); }
    uint64_t IdOf(int index) const { return Has(index) ? fFrames.Peek(index).Id : 0; }
    int IndexOf(uint64_t id) const;
    void SetText(int index, QString TFrameTexts::*line, const QString& text);
    void ListChanged();
    void ReleaseEngine();
    void AttachEngine();
    bool RestoreFrame(bool isUndo, const TIEBitmap* saved, int index);

    void Select(int current, std::vector<uint64_t> chosen);
    void Choose(int index, Qt::KeyboardModifiers modifiers);
    int IndexAfter(TIESeek where) const;
    void ScrollTo(int index);
    void PlayNext();

    void Arrange();
    QPoint Offset() const;
    QSize DeviceBox() const;
    bool IsSizeKnown(int index) const;
    void PaintFrame(QPainter& painter, int index, bool withTexts);
    QRect PaintPicture(QPainter& painter, int index, const QRect& area, Qt::Alignment standing);
    void PaintTexts(QPainter& painter, int index, QPoint corner, int drop);

    TIEMultiBitmap fFrames;
    TZidarUdMIO fMIO { static_cast<TIEIOMView&>(*this) };
    std::unique_ptr<TZidarUdProc> fProc;
    TFrameThumbnails fThumbnails { fFrames };
    QHash<uint64_t, TFrameTexts> fTexts;
    mutable QHash<uint64_t, QSize> fSourceSizes;

    uint64_t fCurrent = 0; // frames are known by their ids, which follow them through every change of the list
    uint64_t fAnchor = 0; // where a range begins
    std::vector<uint64_t> fChosen;
    QSet<uint64_t> fChosenSet;

    TFrameLayout fLayout;
    QSize fThumbSize { 140, 140 };
    int fGridWidth = -1;
    QColor fTextBackground;
    QColor fSelectionColor;
    int fSelectionWidth = 0;
    QString fEmptyText;
    int fPaintLock = 0;

    TIEMDisplayMode fDisplayMode = mdGrid;
    int fVisibleFrame = 0;
    bool fPlaying = false;
    QTimer fPlayTimer;
};
