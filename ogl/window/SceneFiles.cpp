/*
 * Brings a scene into the viewer from a path, a web address or an open device. A local file is
 * read as a command stream when it begins with the mark, otherwise as a state file. Downloads and
 * devices are first copied to a temporary file, because the viewer restores from a file
 * descriptor, and then share the same last step.
 */
#include "ogl/window/SceneFiles.h"

#include "ogl/core/jeqViewer.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "yol/Utilities/InputFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTemporaryFile>
#include <QTimer>

namespace {

// A recorded stream begins with the mark of a command.
int openStream(const std::string& path) {
    constexpr std::string_view mark = "jeqCommandKey";
    char begin[mark.size()] = {};
    const int file = yol::openWithoutWaiting(path, O_RDONLY);
    // Reading at offset 0 leaves the file position alone, so the stream's reader still gets the
    // mark. Files shorter than its 13 bytes, and pipes, fail here.
    if (file >= 0 && ::pread(file, begin, sizeof begin, 0) == sizeof begin &&
        std::string_view(begin, sizeof begin) == mark)
        return file;
    if (file >= 0)
        ::close(file);
    return -1;
}

bool loadFile(jeqViewer& viewer, const std::string& path) {
    const int stream = openStream(path);
    if (stream < 0)
        return viewer.LoadStateFile(path);
    viewer.socket().SetReadSocket(stream, false);
    viewer.CheckForCommand(0);
    viewer.socket().CloseReadSocket();
    return true;
}

bool fail(jeqViewer& viewer, const QString& reason) {
    viewer.Report(ViewerHost::Message::error, reason.toStdString());
    return false;
}

bool restore(jeqViewer& viewer, QTemporaryFile& copy) {
    // Bytes may still wait in Qt's buffer, and the position stands at the end; the viewer gets the
    // bare descriptor, so both are put right first.
    if (!copy.flush() || ::lseek(copy.handle(), 0, SEEK_SET) != 0)
        return fail(viewer, "Could not keep the scene in a temporary file: " + copy.errorString() + '.');
    return viewer.StateRestore(copy.handle()) || fail(viewer, "What was received is no complete viewer state.");
}

// What the address sends goes to a file as it comes. Whoever sends without end, or keeps us waiting, is left.
bool download(jeqViewer& viewer, const QUrl& address) {
    constexpr qint64 longest = qint64{2} << 30, slowest = 1000; // bytes, bytes per second
    constexpr int lookEvery = 30;                               // seconds
    QTemporaryFile copy;
    QNetworkAccessManager network;
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Voryn Scopel");
    request.setTransferTimeout();
    const std::unique_ptr<QNetworkReply> reply(network.get(request));
    reply->setReadBufferSize(1 << 20);
    QString reason;
    // Only the first reason is kept, because abort() gives the reply an error of its own.
    const auto leave = [&](const QString& why) {
        if (reason.isEmpty())
            reason = why;
        reply->abort();
    };
    if (!copy.open())
        leave(copy.errorString());
    const auto keep = [&] {
        const QByteArray piece = reply->readAll();
        // The announced length counts too, so a transfer that is too long ends at its first piece.
        if (std::max(copy.pos(), reply->header(QNetworkRequest::ContentLengthHeader).toLongLong()) > longest)
            leave("it sends more than 2 GB");
        else if (copy.write(piece) != piece.size())
            leave(copy.errorString());
    };
    QTimer clock;
    qint64 before = 0;
    QObject::connect(&clock, &QTimer::timeout, &copy, [&] {
        // At least 1000 * 30 = 30000 bytes must have come since the last look.
        if (copy.pos() - std::exchange(before, copy.pos()) < slowest * lookEvery)
            leave("it sends less than 1 kB a second");
    });
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &copy, [&] {
        // The clock starts with the first data; until then the transfer timeout alone limits the
        // wait.
        if (!clock.isActive())
            clock.start(std::chrono::seconds(lookEvery));
        keep();
    });
    QEventLoop waiting;
    QObject::connect(reply.get(), &QNetworkReply::finished, &waiting, &QEventLoop::quit);
    // When the copy couldn't be opened, the reply was aborted before `finished` was connected, and
    // the loop would never end.
    if (!reply->isFinished())
        waiting.exec(QEventLoop::ExcludeUserInputEvents);
    if (reason.isEmpty() && reply->error() != QNetworkReply::NoError)
        reason = reply->errorString();
    // Takes what is still buffered after the end. This can fail as well, hence the second look at
    // the reason.
    if (reason.isEmpty())
        keep();
    if (!reason.isEmpty())
        return fail(viewer, "Could not fetch '" + address.toDisplayString() + "': " + reason + '.');
    return restore(viewer, copy);
}

} // namespace

bool loadScene(jeqViewer& viewer, const std::string& name) {
    const QUrl address(QString::fromStdString(name));
    if (address.scheme() == "http" || address.scheme() == "https")
        return download(viewer, address);
    return loadFile(viewer, address.isLocalFile() ? address.toLocalFile().toStdString() : name);
}

bool loadScene(jeqViewer& viewer, QIODevice& device) {
    QTemporaryFile copy;
    bool copied = copy.open();
    for (QByteArray piece; copied && !(piece = device.read(1 << 16)).isEmpty();)
        copied = copy.write(piece) == piece.size();
    if (!copied)
        return fail(viewer, "Could not keep the scene in a temporary file: " + copy.errorString() + '.');
    return restore(viewer, copy);
}
