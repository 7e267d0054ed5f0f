#pragma once

#include <optional>
#include <QString>

// A formula that comes out without units counts in those that its field shows, as a plain number does.
struct FormulaText {
    static std::optional<FormulaText> parse(const QString& text); // nothing for all others
    QString toText() const;                                       // "(0.3 + 0.05) * 1 [bar]"

    QString formula, units;
};
