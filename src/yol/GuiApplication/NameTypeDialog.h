#pragma once

#include <optional>
#include <QStringList>

class QWidget;
namespace yol {
struct NameValidatorIF;
}

// Asks for the name of a new object, and for its type when there are several.
//
//     if (const auto chosen = NameTypeDialog::getNameType(this, {.title = "Insert Plane", .types = {"Plane"}}))
//         create(chosen->name);
namespace NameTypeDialog {

struct Options {
    QString title = {};
    QString name = {};      // without one, a free name after the type is proposed
    QStringList types = {}; // as the user reads them, or as keywords
    int index = 0;
    const yol::NameValidatorIF* validator = nullptr; // is asked about "/TYPE:name"
    QWidget* extra = nullptr;                        // shown below the name; stays the caller's
};

struct NameAndType {
    QString name, type;
};

// None when the user cancels. Empty names, and those with characters that names cannot have, are refused in the dialog.
std::optional<NameAndType> getNameType(QWidget* parent, const Options& options);

} // namespace NameTypeDialog
