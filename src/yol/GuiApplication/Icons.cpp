/*
 * Turns icon names into icons drawn from SVG files in the colours of the palette. getIcon hands
 * out one QIcon per name, whose PaletteIcon engine does no work until something asks for a
 * picture. Then findFile looks for the drawing, draw puts the palette's colours into its text and
 * renders it, and the result goes into QPixmapCache. The palette is read at each request and its
 * colour is part of the cache key, so icons made earlier follow a change of theme.
 */
#include "yol/GuiApplication/Icons.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QApplication>
#include <QDir>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QStandardPaths>
#include <QSvgRenderer>

namespace yol {

namespace {

const QDir& iconFolder() {
    static const QDir folder(qEnvironmentVariable("YOL_PIXMAP_DIR", MakeQString(applicationDataFolder() + "/icons")));
    return folder;
}

QByteArray readFile(const QString& path) {
    QFile file(path);
    return !path.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Breeze draws each icon for several sizes.
QString findFile(const QString& name, bool isSmall) {
    // Read at the first call and kept, so a later edit of names.txt shows after a restart.
    static const QStringMap otherNames = QStringMapUtils::createNameValueMap(
        QString::fromUtf8(readFile(iconFolder().filePath("names.txt"))).split('\n'));
    const auto other = otherNames.find(name);
    const QString file = (other == otherNames.end() ? name : other->second) + ".svg";
    if (iconFolder().exists(file))
        return iconFolder().filePath(file);
    static const QDir theme(
        QStandardPaths::locate(QStandardPaths::GenericDataLocation, "icons/breeze", QStandardPaths::LocateDirectory));
    // The size is the outer loop: a drawing of the wanted size in a later group wins over one of
    // the other size in an earlier group.
    for (const QString size : {isSmall ? "16" : "22", isSmall ? "22" : "16"})
        for (const QString group : {"actions", "status", "places", "devices", "mimetypes"})
            if (const QString path = theme.filePath(group + "/" + size + "/" + file); QFile::exists(path))
                return path;
    // readFile makes no bytes of the empty path, so draw falls back to the letter, and hasIcon
    // says no.
    return {};
}

class PaletteIcon : public QIconEngine {
  public:
    explicit PaletteIcon(QString name) : name_(std::move(name)) {}
    QString iconName() override { return name_; }
    QIconEngine* clone() const override { return new PaletteIcon(name_); }

    void paint(QPainter* painter, const QRect& area, QIcon::Mode mode, QIcon::State state) override {
        // The picture is made in device pixels and painted into the logical square: 16 by 16 at a
        // ratio of 2 asks for 32 pixels.
        const qreal scale = painter->device()->devicePixelRatioF();
        const int side = std::min(area.width(), area.height());
        QRect square(0, 0, side, side);
        square.moveCenter(area.center());
        painter->drawPixmap(square, pixmap(square.size() * scale, mode, state));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const int side = std::min(size.width(), size.height());
        const QColor colour =
            QApplication::palette().color(mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::WindowText);
        const QString key = QString("icon %1 %2 %3 %4").arg(name_).arg(side).arg(mode).arg(colour.name());
        QPixmap picture;
        if (side > 0 && !QPixmapCache::find(key, &picture)) {
            picture = draw(side, colour, mode);
            QPixmapCache::insert(key, picture);
        }
        return picture;
    }

  private:
    QPixmap draw(int side, const QColor& colour, QIcon::Mode mode) const {
        static const QByteArray textColour = "#232629", accent = "#3daee9"; // as the files have them
        QPixmap picture(side, side);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setOpacity(mode == QIcon::Disabled ? 0.35 : 1);
        // Multiples of 16 scale the small drawing evenly: 16, 32 and 48 take it, while 22, 24 and
        // 44 take the one for 22.
        QByteArray drawing = readFile(findFile(name_, side % 16 == 0));
        if (drawing.isEmpty()) {
            painter.fillRect(picture.rect(), QApplication::palette().midlight());
            painter.drawText(picture.rect(), Qt::AlignCenter, name_.left(1).toUpper());
            return picture;
        }
        drawing.replace(textColour, colour.name().toLatin1());
        // Otherwise the accent keeps its own colour; on a selection or a disabled icon the whole
        // drawing takes one colour.
        if (mode == QIcon::Selected || mode == QIcon::Disabled)
            drawing.replace(accent, colour.name().toLatin1());
        QSvgRenderer(drawing).render(&painter, picture.rect());
        return picture;
    }

    QString name_;
};

QString withoutEnding(const QString& name) {
    return name.section('.', 0, 0);
}

} // namespace

QIcon getIcon(const QString& name) {
    static std::map<QString, QIcon> made; // trees compare icons by identity
    if (name.isEmpty())
        return {};
    // The first request for a name inserts a null icon, filled just below. "open.xpm" and "open"
    // share one entry.
    QIcon& icon = made[withoutEnding(name)];
    if (icon.isNull())
        icon = QIcon(new PaletteIcon(withoutEnding(name)));
    return icon;
}

bool hasIcon(const QString& name) {
    return !findFile(withoutEnding(name), true).isEmpty();
}

bool isDarkTheme() {
    return QApplication::palette().color(QPalette::Window).lightness() < 128;
}

} // namespace yol
