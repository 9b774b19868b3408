// A sheet of paper with what will be printed on it.
#pragma once

#include <QPageLayout>
#include <QTimer>
#include <QWidget>

class TPagePreview : public QWidget
{
public:
    explicit TPagePreview(QWidget* parent = nullptr);

    // `render` draws the printable area, at most so large. It runs when there is time to paint, and may raise.
    void Show(const QPageLayout& layout, const QMarginsF& margins, std::function<QImage(QSize largest)> render);
    void ShowText(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QRectF PaperRect() const;
    QRectF PrintableRect() const;
    void RenderAfter(int milliseconds);
    void Render();

    QPageLayout fLayout;
    QMarginsF fMargins; // inches, within the printable area
    std::function<QImage(QSize)> fRender;
    QImage fImage;
    QString fText; // in place of the paper
    QTimer fTimer;
    bool fIsSlow = false;
    int fCommands = 0; // keys and clicks when it began to wait
};
