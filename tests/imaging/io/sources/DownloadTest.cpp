#include "Files.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/view/View.h"
#include "tests/support/Setting.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <future>

namespace {

// Gives each connection the next of its answers.
class TServer
{
public:
    explicit TServer(const QByteArrayList& answers)
    {
        qputenv("no_proxy", "127.0.0.1");
        fThread = std::jthread([=, this] {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            fPort.set_value(server.serverPort());
            for (const QByteArray& answer : answers)
                if (server.waitForNewConnection(20'000))
                    Answer(*server.nextPendingConnection(), answer);
        });
        Address = "http://127.0.0.1:" + QString::number(fPort.get_future().get());
    }

    QByteArray Requests()
    {
        fThread.join();
        return fRequests;
    }

    QString Address;

private:
    void Answer(QTcpSocket& socket, const QByteArray& answer)
    {
        socket.waitForReadyRead();
        fRequests += socket.readAll();
        socket.write(answer);
        socket.waitForBytesWritten();
        socket.close();
    }

    std::promise<quint16> fPort;
    QByteArray fRequests;
    std::jthread fThread;
};

QByteArray Found(const QByteArray& content)
{
    return "HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(content.size()) + "\r\n\r\n" + content;
}

QByteArray Moved(const QByteArray& place)
{
    return "HTTP/1.0 302 Found\r\nLocation: " + place + "\r\n\r\n";
}

using Download = TFilesTest;

TEST_F(Download, DrawingsFetchTheirPicturesOnlyWhenAllowed)
{
    TServer server({ Found(FileOfWidth(3)) });
    const QByteArray drawing = "<svg width='4' height='4'><image width='4' height='4' preserveAspectRatio='none' href='"
        + server.Address.toUtf8() + "/a.png'/></svg>";
    for (const bool isAllowed : { false, true }) {
        const auto setting = WithSetting(IESVGParams().AllowWebDownload, isAllowed);
        ASSERT_TRUE(IO.LoadFromBuffer(drawing, ioSVG));
        EXPECT_EQ(IO.IEBitmap()->HasAlphaChannel(true), !isAllowed);
    }
}

TEST_F(Download, TheContentTellsTheTypeElseTheAddress)
{
    TServer server(
        { Moved("/b"), Found(FileOfWidth(3)), Found(FileOfWidth(5, ioWBMP)), Found(FileOfWidth(7, ioTIFF)) });
    ASSERT_TRUE(IO.LoadFromFile(server.Address + "/a.jpg")) << IO.Error().toStdString();
    EXPECT_EQ(IO.Params().FileType, ioPNG);
    ASSERT_TRUE(IO.LoadFromURL(server.Address + "/a b.wbmp?size=1.5"));
    EXPECT_EQ(Width(), 5);
    ASSERT_TRUE(MIO.LoadFromFileAuto(QString(server.Address).replace("//", "//me:secret@") + "/c"));
    EXPECT_EQ(MIO.Params(0)->Width, 7);
    EXPECT_FALSE(MIO.Params(0)->Filename.contains("secret"));
}

TEST_F(Download, AViewHearsOneStartAndItsEnd)
{
    TServer server(
        { Found(FileOfWidth(3)), "HTTP/1.0 404 Not Found\r\n\r\n", Found("no picture"), Found("a drawing") });
    TIEView view;
    std::vector<int> heard;
    view.OnIONotify = [&](TIEIOWorkType work) { heard.push_back(work); };
    EXPECT_TRUE(view.IO().LoadFromURL(server.Address));
    EXPECT_EQ(heard, std::vector<int>({ ieftBeforeLoad, ieftAfterLoad }));
    for (int i = 0; i < 2; ++i) {
        heard.clear();
        EXPECT_FALSE(view.IO().LoadFromURL(server.Address));
        EXPECT_EQ(heard, std::vector<int>({ ieftBeforeLoad, ieftAborted }));
        EXPECT_EQ(view.IO().ProgressTask(), ietUnknown);
    }
    heard.clear();
    EXPECT_THROW(view.IO().LoadFromURL(server.Address + "/drawing.iev"), EIEException);
    EXPECT_EQ(heard, std::vector<int>({ ieftBeforeLoad, ieftAborted }));
}

TEST_F(Download, FailuresSayWhy)
{
    const QByteArray local = "file://" + Write("a.png", FileOfWidth(3)).toUtf8();
    TServer server({ "HTTP/1.0 404 Not Found\r\n\r\n", Moved(local), Found(FileOfWidth(3)).chopped(2) });
    for (const char* reason : { "404", "file", "2 bytes" }) {
        EXPECT_FALSE(IO.LoadFromURL(server.Address));
        EXPECT_TRUE(IO.Error().contains(reason)) << IO.Error().toStdString();
    }
    EXPECT_FALSE(IO.LoadFromURL(local));
    IO.OnProgress = [&](int) { IO.Abort(); };
    EXPECT_FALSE(IO.LoadFromURL(server.Address));
    EXPECT_EQ(IO.Error(), "");
}

TEST_F(Download, GoesThroughTheProxy)
{
    TServer proxy({ Found(FileOfWidth(3)) });
    const auto address = WithSetting(IEIOSettings().ProxyAddress, proxy.Address);
    const auto user = WithSetting(IEIOSettings().ProxyUser, "me");
    const auto password = WithSetting(IEIOSettings().ProxyPassword, "pw");
    EXPECT_TRUE(IO.LoadFromURL("http://pictures.invalid/a"));
    EXPECT_TRUE(proxy.Requests().contains("Proxy-Authorization: Basic " + QByteArray("me:pw").toBase64()));
}

} // namespace
