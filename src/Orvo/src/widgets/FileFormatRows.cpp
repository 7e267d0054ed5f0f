/*
 * Ties a row with a file name to a row with a format, in both directions: a known extension in the
 * name selects the format, and a new format rewrites the extension. The name is rewritten only
 * once typing has ended, which is told by the modified flag of the line edit.
 */
#include "Orvo/src/widgets/FileFormatRows.h"

#include "yol/GuiWidgets/TextWidgets.h"

namespace {

// The suffix is put in lower case but the choices are not, so their values must be in lower case
// to be found.
bool hasKnownExtension(const QString& file, const ComboParamWgt& format) {
    const Choices formats = format.getChoices();
    return std::ranges::count(formats, QFileInfo(file).suffix().toLower(), &Choice::value) > 0;
}

} // namespace

void onFileChosen(const Row& file, std::function<void()> run) {
    QLineEdit* line = file.as<StringParamWgt>().getLineEdit();
    QObject::connect(line, &QLineEdit::editingFinished, line, [line, run] {
        // Qt also signals the end of editing when the focus merely leaves the line, so without
        // typed changes there is nothing to run.
        if (!line->isModified())
            return;
        // Cleared before the call, so that isBeingTyped is already false for whatever run sets
        // off, and leaving the line after Return doesn't run it again.
        line->setModified(false);
        run();
    });
    file.onEdit([file, run](const Values&) {
        if (!isBeingTyped(file))
            run();
    });
}

bool isBeingTyped(const Row& file) {
    return file.as<StringParamWgt>().getLineEdit()->isModified();
}

QString withExtension(QString file, const ComboParamWgt& format) {
    // Stacked extensions go one by one: "a.png.bmp" loses both if both are known. The name ".png"
    // becomes empty and is returned without an extension.
    while (hasKnownExtension(file, format))
        file.truncate(file.lastIndexOf('.'));
    return file.isEmpty() ? file : file + '.' + format.getValue();
}

void tieFileToFormat(const Row& file, const Row& format) {
    auto& formats = format.as<ComboParamWgt>();
    const auto followFormat = [file, &formats] { file->setValue(withExtension(file->getValue(), formats)); };
    QObject::connect(&file.as<ParamWgt>(), &ParamWgt::valueChanged, &formats, [&formats](const QString& name) {
        // An unknown extension leaves the format alone; followFormat then appends to it, as "a.v2"
        // with "png" gives "a.v2.png".
        if (hasKnownExtension(name, formats))
            formats.setValue(QFileInfo(name).suffix().toLower());
    });
    onFileChosen(file, followFormat);
    format.onEdit([followFormat](const Values&) { followFormat(); });
}
