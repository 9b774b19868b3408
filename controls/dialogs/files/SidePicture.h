// The small picture beside the files of a dialog.
#pragma once

#include <QImage>
#include <QWidget>

class TSidePicture : public QWidget
{
public:
    explicit TSidePicture(QWidget* parent = nullptr);

    void ShowPicture(const QImage& image, const QStringList& lines = {}); // the lines stand below it
    void ShowText(const QString& text) { ShowPicture({}, { text }); }
    const QImage& Picture() const { return fImage; }
    const QStringList& Lines() const { return fLines; }
    QSize DeviceBox() const; // what to reduce a picture to

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QImage fImage;
    QStringList fLines;
};
