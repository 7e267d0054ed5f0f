#pragma once

// Numbers with units as the forms need them.

#include <optional>
#include <QString>

// "2.5 [m]" taken apart. The digits stay as they were written.
struct NumberText {
    static std::optional<NumberText> parse(const QString& text); // nothing for an expression
    std::optional<double> in(const QString& otherUnits) const;   // nothing when the units do not convert

    double value = 0;
    QString digits, units;
};

// Seven digits, which is what single precision holds: places on a map are millions of metres from the origin.
QString digitsOf(double value);
QString withUnits(const QString& digits, const QString& units); // "2.5 [m]", "2.5"
QString withUnits(double value, const QString& units);

// With as many digits as it takes to tell it from its neighbours a step away.
QString roundedTo(double value, double step);

// What a slider spans. An empty range means that it is not known.
struct Range {
    static Range fromTexts(const QString& min, const QString& max);
    static Range ofVariable(const QString& variable, const QString& boundaryValues = {}); // over all domains
    static Range ofCoordinate(int axis);                                                  // of the loaded meshes

    bool isEmpty() const { return !(min < max); }
    Range in(const QString& otherUnits) const; // as it is when either has no units, empty when they do not convert

    double min = 0, max = 0;
    QString units = {};
};

// The units in which a number can be given.
struct UnitsOffer {
    static UnitsOffer forQuantity(const QString& quantityType); // "Length", or one unit in brackets
    static UnitsOffer forVariable(const QString& variable);
    bool operator==(const UnitsOffer&) const = default;

    QString preferred, base; // base: of numbers that are written without units
    QString all;             // joined by ","
};
