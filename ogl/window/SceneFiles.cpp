#include "ogl/window/SceneFiles.h"

#include "ogl/core/jeqViewer.h"
#include "ogl/proto/ViewerIFSocket.h"

#include <fcntl.h>
#include <unistd.h>

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTemporaryFile>

namespace {

// A recorded stream begins with the mark of a command.
int openStream(const std::string& path) {
    constexpr std::string_view mark = "jeqCommandKey";
    char begin[mark.size()] = {};
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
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

bool download(jeqViewer& viewer, const QUrl& address) {
    QNetworkAccessManager network;
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Voryn Scopel");
    request.setTransferTimeout();
    const std::unique_ptr<QNetworkReply> reply(network.get(request));
    QEventLoop waiting;
    QObject::connect(reply.get(), &QNetworkReply::finished, &waiting, &QEventLoop::quit);
    waiting.exec(QEventLoop::ExcludeUserInputEvents);
    if (reply->error() != QNetworkReply::NoError)
        return fail(viewer, "Could not fetch '" + address.toDisplayString() + "': " + reply->errorString() + '.');
    return loadScene(viewer, *reply);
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
    if (!copied || !copy.flush() || ::lseek(copy.handle(), 0, SEEK_SET) != 0)
        return fail(viewer, "Could not keep the scene in a temporary file: " + copy.errorString() + '.');
    return viewer.StateRestore(copy.handle()) || fail(viewer, "What was received is no complete viewer state.");
}
