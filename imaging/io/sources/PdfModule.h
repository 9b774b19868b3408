// What the module "pdf" does for the image library.
#pragma once

#include <QDateTime>
#include <QImage>

#include <memory>

class QIODevice;

struct TIEPDFInformation
{
    QString Title, Author, Subject, Keywords, Creator, Producer;
    QDateTime Created, Modified;
};

class TIEPDFDocument
{
public:
    enum TOpened : uint8_t { Opened, Damaged, WrongPassword, UnknownEncryption };

    virtual ~TIEPDFDocument() = default;

    virtual TOpened Open(QIODevice& stream, const QString& password) = 0; // the stream outlives the document
    virtual int PageCount() const = 0;
    virtual QSizeF PageSize(int page) const = 0; // in points, turned as the page says
    virtual TIEPDFInformation Information() const = 0;
    virtual QImage Render(int page, QSize size) = 0; // Format_ARGB32, the paper transparent; null after a failure
};

class TIEPDFModule
{
public:
    static constexpr const char* ModuleName = "pdf";
    static constexpr const char* ModulePurpose = "Reading PDF files";

    virtual ~TIEPDFModule() = default;

    virtual std::unique_ptr<TIEPDFDocument> MakeDocument() = 0;
};
