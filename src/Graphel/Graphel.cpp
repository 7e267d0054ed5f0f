/*
 * Keeps the chart received last and prints it to a picture file. Chart data and print parameters
 * arrive separately as texts and are stored; printing then works with whatever is stored at that
 * moment. Problems with the format, size, memory or encoding end in yol::file::error with the
 * file's name.
 */
#include "Graphel/Graphel.h"

#include "yol/ChartChannel/ChartMessage.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <QBuffer>
#include <QImageWriter>

using yol::ChartMessage;
using yol::UserMsg;

namespace {

constexpr int longestSide = 30000; // QPainter's limit is not far beyond

// Clamped before the conversion, because a double beyond the range of int has no defined result.
// Negative numbers become 0, which the callers ignore.
int pixelsOf(const ChartMessage& message, const std::string& name) {
    return int(std::clamp(message.getNumber(name), 0., 1e9));
}

// The default argument is evaluated at the call, so the error carries the caller's place and not
// this one.
[[noreturn]] void refuse(const std::string& file, const UserMsg& reason,
                         const yol::CodePlace& place = yol::CodePlace::current()) {
    throw yol::file::error(UserMsg("The chart cannot be saved as '%1': %2").arg(file).arg(reason), place);
}

} // namespace

Graphel::Graphel() : Plot(nullptr, "Chart Plot") {
    resize(baseSize_);
}

void Graphel::setChartData(std::string_view text) {
    const ChartMessage message(text);
    setChart(Chart::from(message));
    setWindowTitle(chart().title);
    const QSize base(pixelsOf(message, "Print Base Width"), pixelsOf(message, "Print Base Height"));
    // A size with a side of 0 is empty, so missing or useless numbers leave the former base size
    // in force.
    if (!base.isEmpty())
        baseSize_ = base;
}

void Graphel::setPrintParameters(std::string_view text) {
    const ChartMessage message(text, ChartMessage::printParameters);
    if (message.has("Filename"))
        fileName_ = message.get("Filename");
    if (const int width = pixelsOf(message, "X Size"); width > 1)
        imageSize_.setWidth(width);
    if (const int height = pixelsOf(message, "Y Size"); height > 1)
        imageSize_.setHeight(height);
    if (message.has("Format"))
        format_ = yol::StringUtilities::toLowerCase(message.get("Format"));
    if (message.has("BandW"))
        isBlackAndWhite_ = message.isOn("BandW");
    if (message.has("Factor"))
        fontFactor_ = message.getNumber("Factor");
}

// The smaller side of the base size, and the proportions of the picture.
QSize Graphel::getLayoutSize() const {
    const int width = baseSize_.width(), height = baseSize_.height();
    // The picture is no larger than the base in at least one direction, so the chart is laid out
    // at its real size.
    if (width >= imageSize_.width() || height >= imageSize_.height())
        return imageSize_;
    // A base of 700 x 700 and a picture of 1400 x 2800 give 700 * 1400 / 2800 = 350, so a layout
    // of 350 x 700 that is enlarged four times. Both factors are at most 30000 once printToFile
    // has checked the picture, and 900 million still fits an int.
    const QSize layout = width < height ? QSize(width, width * imageSize_.height() / imageSize_.width())
                                        : QSize(height * imageSize_.width() / imageSize_.height(), height);
    // The division rounds down: a base height of 10 and a picture of 20 x 30000 give a width of 0.
    return layout.expandedTo({1, 1});
}

void Graphel::printToFile() const {
    if (!std::set<std::string>{"png", "jpg", "jpeg", "bmp", "xpm", "pbm"}.contains(format_))
        refuse(fileName_, UserMsg("the format '%1' is none of png, jpg, bmp, xpm and pbm.").arg(format_));
    // "Chart" becomes "Chart.png", while "a.PNG" keeps its name.
    const bool hasEnding = yol::StringUtilities::toLowerCase(fileName_).ends_with(format_);
    const std::string file = hasEnding ? fileName_ : fileName_ + "." + format_;
    if (std::max(imageSize_.width(), imageSize_.height()) > longestSide)
        refuse(file, UserMsg("pictures have at most %1 pixels a side.").arg(longestSide));

    // Works on a copy, so the chart in the window keeps its fonts and colours.
    Chart printed = chart();
    printed.scaleFonts(fontFactor_);
    printed.isBlackAndWhite = isBlackAndWhite_ || format_ == "pbm";
    const QImage image = print(printed, imageSize_, getLayoutSize());
    if (image.isNull())
        refuse(file, UserMsg("there is not enough memory for a picture of this size."));

    // Encodes in memory first, so a failure up to here leaves an existing file untouched.
    QBuffer bytes;
    QImageWriter writer(&bytes, format_.c_str());
    if (!writer.write(image))
        refuse(file, UserMsg(writer.errorString().toStdString()));
    yol::YOLFile::replaceContents(file, {bytes.data().constData(), size_t(bytes.size())});
}
