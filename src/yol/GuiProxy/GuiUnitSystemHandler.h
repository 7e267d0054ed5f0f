#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

namespace yol {

// The units in which the user wants to read quantities, as the engine knows them. Units that are unknown or do not
// convert leave a value as it is.
class GuiUnitSystemHandler {
  public:
    static GuiUnitSystemHandler* instance();

    // Once for each panel update: this process then holds its numbers in the engine's base units.
    void updateUnitsSettings();

    QStringList getUnitSystemNames() const;
    QString getCurrentSystem() const;
    QString getUnitsFor(const QString& system, const QString& quantity) const;

    QString getPreferredUnitFor(const QString& quantity) const;
    QString getMasterUnitsFor(const QString& quantity) const; // the choices, joined by ","
    QString getBaseUnitsFromQuantity(const QString& quantity) const;
    QString getQuantityTypeForVariable(const QString& variable) const;
    QString getUserUnitsForVariable(const QString& variable) const; // its own choice, else the system's
    bool isTemperatureDifference(const QString& variable) const;

    // Empty units are the variable's base units.
    void convertToPreferredUnits(const QString& variable, float& value, QString& units) const;
    // Reads "2 [mm]" and gives it in the units; a number without units is taken as it is. False for other texts.
    bool convertValue(const QString& text, const QString& units, float& value) const;
    static bool convertToValueAndUnits(const QString& text, float& value, QString& units);
};

namespace ValueUnitsUtilFunctions {
// A range of EngineInterface::getVariableRange as two texts "number [units]" in the variable's units. False when it is
// not known.
bool validateRangeAndGetQuantitiesInPreferredUnits(const QString& variable, const QStringPair& range, QString& min,
                                                   QString& max);
} // namespace ValueUnitsUtilFunctions

} // namespace yol
