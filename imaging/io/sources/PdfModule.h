// What the module "pdf" does for the image library.
#pragma once

#include <QDateTime>
#include <QImage>

#include <functional>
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
    enum TExcess : uint8_t { NoExcess, OfTime, OfMemory };

    using TGoOn = std::function<bool()>; // asked from time to time; false stops the work, which then fails

    virtual ~TIEPDFDocument() = default;

    virtual TOpened Open(QIODevice& stream, const QString& password, const TGoOn& goOn) = 0; // the stream outlives it
    virtual int PageCount() const = 0;
    virtual QSizeF PageSize(int page) = 0; // in points, turned as the page says
    virtual TIEPDFInformation Information() const = 0;
    // Format_ARGB32, the paper transparent; null after a failure, and after so many seconds of the processor.
    virtual QImage Render(int page, QSize size, int mostSeconds, const TGoOn& goOn) = 0;
    virtual TExcess Excess() const = 0; // for which the last work failed
};

class TIEPDFModule
{
public:
    static constexpr const char* ModuleName = "pdf";
    static constexpr const char* ModulePurpose = "Reading PDF files";

    virtual ~TIEPDFModule() = default;

    virtual std::unique_ptr<TIEPDFDocument> MakeDocument() = 0;
};
