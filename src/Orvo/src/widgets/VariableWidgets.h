#pragma once

// Rows for variables, and for what goes with them: boundary values, values in their units, ranges.

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/ListParamWgt.h"
#include "yol/GuiWidgets/VariableParamWgt.h"

// Its button opens the tree of all variables.
class PostVariableParamWgt : public VariableParamWgt {
    Q_OBJECT
  public:
    using VariableParamWgt::VariableParamWgt;

  protected:
    QString chooseVariable(const QString& current) override;
};

// Several variables, all in sight.
class VariableListParamWgt : public ListParamWgt {
    Q_OBJECT
  public:
    enum Kind {
        all,
        scalars,
        vectors,
        spatial,  // the coordinates
        external, // what other programs take as loads
    };
    VariableListParamWgt(QWidget* parent, const QString& name, Kind kind);

  protected:
    void doRefresh() override;

  private:
    Kind kind_;
};

Reader<QString> valueOf(const QString& name);

// The variable that some rows are about.
struct VariableSource {
    Reader<QString> name = valueOf("Variable");
    Reader<QString> boundaryValues = valueOf("Variable Boundary Values");
};

// Offers also the variables that belong to the edited object and to its locations.
Row addVariable(const Rows& rows, const QString& name, const QString& label = "Variable",
                const VariableOptions& options = {});
Row addBoundaryValues(const Rows& rows, const QString& name, Reader<QString> variable);
// "Variable" and "Variable Boundary Values".
void addPlotVariable(const Rows& rows, const VariableOptions& options = {});
// A value in the variable's units, with a slider over its range. When the user takes to a variable of another quantity,
// a number of the old one becomes that share of the new one's range; one that he has just typed is meant for the new
// one.
Row addVariableValue(const Rows& rows, const QString& name, const QString& label, double share = 0.5,
                     const VariableSource& variable = {});
bool areOfOneQuantity(const QString& variable, const QString& other); // do numbers of one make sense for the other?
// A new object, and "Default", start with what is found, unless that is empty, until the user gives a value.
void startWith(const Row& row, Reader<QString> find);
// The same with that share of the variable's range.
void startWithinRange(const Row& row, double share, const VariableSource& variable = {});

struct RangeRows {
    VariableSource variable;
    QString type = "Range", min = "Min", max = "Max"; // the parameters
    QString minLabel = "Min", maxLabel = "Max";
    bool offersValueList = true; // where the type has one
};
// The kind of range; its ends to be typed, or as the engine finds them in the domains or on the object.
void addVariableRange(const Rows& rows, const RangeRows& range);

// One end of a range as the user reads it: "110 [Pa]", or "unknown".
QString describeRangeEnd(const QString& variable, const QStringPair& range, bool isMax);
Reader<QString> describeRangeEnd(const RangeRows& range, bool isMax); // of whichever kind is chosen
