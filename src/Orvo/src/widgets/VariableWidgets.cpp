/*
 * Builds the rows in which panels ask for a variable, its boundary values, single values and a
 * range. The functions add rows and hang callbacks on them, which read the panel's values when
 * they run; what must last from one run to the next sits in shared pointers that the callbacks
 * hold. Ranges are pairs of texts with units, global or local to the object, and an empty first
 * text means that none is known. When the variable changes to another quantity, a number gets new
 * units or is replaced by one from the range.
 */
#include "Orvo/src/widgets/VariableWidgets.h"

#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/VariableSelector.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/Utilities/BoolFromEnvironment.h"

using namespace QStringUtils;

namespace {

// The object itself, its locations and the source of its track, followed by what these expand to.
// A path can occur twice.
QStringList relatedObjectsOf(const Values& values) {
    QStringList paths = {values.objectPath()};
    for (const char* locations : {"Location List", "Location", "Surface Name"})
        paths += getLocationPaths(values[locations]);
    if (const QString material = values["Track Material"]; !material.isEmpty())
        paths += getLocationPaths("Res PT for " + material);
    return paths + qStringToQStringList(expandLocationList({}, paths.join(',')));
}

QStringPair globalRange(const Values& values, const VariableSource& variable) {
    const QString name = variable.name(values);
    return name.isEmpty() ? QStringPair() : engine().getVariableRange(name, variable.boundaryValues(values));
}

// Asks for the circumferentially averaged form of the variable, first with the chosen boundary
// values and then without any; the first success counts. Empty without a variable or when both
// attempts fail.
QStringPair localRange(const Values& values, const VariableSource& variable) {
    const QString path = values.objectPath(), plain = variable.name(values);
    const QString averaged = getCAVariableName(plain, getNameFromPath(path), values["Circumferential Average Mode"]);
    QString min, max, units;
    for (const QString& boundaryValues : {variable.boundaryValues(values), QString()})
        if (!plain.isEmpty() && engine().getLocalRangeForVariable(path, averaged, boundaryValues, {}, min, max, units))
            return {withUnits(min, units), withUnits(max, units)};
    return {};
}

// Variables of the user and of single objects may have values on locations only.
bool lacksGlobalRange(const Values& values, const VariableSource& variable) {
    const QString name = variable.name(values);
    return globalRange(values, variable).first.isEmpty() && !name.isEmpty() &&
           (engine().isObjectInCategory(name, "user-variable") ||
            !engine().getObjectParamValue(name, "Related Object").isEmpty());
}

QString placeWithin(const QStringPair& ends, double share) {
    const Range range = Range::fromTexts(ends.first, ends.second);
    const double length = range.max - range.min;
    return range.isEmpty() ? ends.first : withUnits(roundedTo(range.min + share * length, length / 1e4), range.units);
}

// Whoever wants a range of his own starts with the one that he sees, unless he has given one for this variable before.
void startWithShownRange(const Row& type, const RangeRows& rows) {
    // The last kind of range that was not the user's own. Both callbacks share it, and it outlives
    // this function.
    const auto shown = std::make_shared<QString>("Global");
    type.onEdit([rows, shown](const Values& values) {
        const QString kind = values[rows.type];
        if (kind != "User Specified")
            return void(*shown = kind);
        const auto [min, max] =
            *shown == "Local" ? localRange(values, rows.variable) : globalRange(values, rows.variable);
        // The user's numbers are converted to the units of the shown range, as the comparison
        // below is between bare numbers.
        const Range seen = Range::fromTexts(min, max),
                    own = Range::fromTexts(values[rows.min], values[rows.max]).in(seen.units);
        // An own range that overlaps the shown one is kept: 5 to 10 stays against 0 to 7, since 5
        // < 7 and 10 > 0, while 20 to 30 is replaced. With no range known, the fields stay as they
        // are.
        if (min.isEmpty() || (!own.isEmpty() && own.min < seen.max && own.max > seen.min))
            return;
        values.set(rows.min, min);
        values.set(rows.max, max);
    });
    // Follows changes of the kind that do not come from an edit of this row, so that the next
    // switch starts from the right range.
    type.rule([rows, shown](const Values& values) {
        if (const QString kind = values[rows.type]; kind != "User Specified")
            *shown = kind;
    });
}

} // namespace

QString PostVariableParamWgt::chooseVariable(const QString& current) {
    return DecoratedVariableSelector::chooseVariable(this, getVariablePathsToAddToSelector(), current);
}

VariableListParamWgt::VariableListParamWgt(QWidget* parent, const QString& name, Kind kind)
    : ListParamWgt(parent, name, true), kind_(kind) {
    setColumns({QUserMsg(kind == spatial    ? "Spatial Fields"
                         : kind == external ? "Select Recommended Variables"
                                            : "Select Variable(s)")});
    setVisibleRows(kind == spatial || kind == external ? 4 : 8);
}

// The fixed choices are cut down to those that can be used now; the other kinds list what the
// engine has.
void VariableListParamWgt::doRefresh() {
    Choices choices;
    if (kind_ == external) {
        choices = {"Heat Flow", "HTC and Wall Adjacent Temperature", "Temperature"};
        std::erase_if(choices, [](const Choice& choice) { return !isOptionAvailableForExternalExport(choice.value); });
    } else if (kind_ == spatial) {
        static const yol::BoolFromEnvironment withAngles("TROVPOST_ZERO_THETA");
        choices = withAngles ? Choices{"X", "Y", "Z", "Radius", "Theta"} : Choices{"X", "Y", "Z"};
        std::erase_if(choices, [](const Choice& choice) { return !engine().doesObjectExistByName(choice.value); });
    } else {
        // Indexed by kind_, so the order must match the values of the remaining kinds: 0, 1 and 2.
        static const char* const categories[] = {"variable", "scalar-variable", "vector-variable"};
        QStringList names;
        for (const auto& [type, name] : engine().getObjectsByCategory(categories[kind_]))
            names << name;
        names.sort(Qt::CaseInsensitive);
        names.removeDuplicates();
        choices = namesAsChoices(names);
    }
    setChoices(choices);
}

Reader<QString> valueOf(const QString& name) {
    return [name](const Values& values) { return values[name]; };
}

// The related objects are worked out when the widget asks for them and not now, so they follow
// later changes of the locations.
Row addVariable(const Rows& rows, const QString& name, const QString& label, const VariableOptions& options) {
    const Row row = rows.add<PostVariableParamWgt>(name, label, options);
    row.as<VariableParamWgt>().setRelatedObjects([values = rows.values()] { return relatedObjectsOf(values); });
    return row;
}

Row addBoundaryValues(const Rows& rows, const QString& name, Reader<QString> variable) {
    const Row row = rows.add<BoundaryValuesParamWgt>(name);
    // The widget is held by reference and must live as long as this callback.
    return row.whileInSight([variable, &buttons = row.as<BoundaryValuesParamWgt>()](const Values& values) {
        buttons.variableChanged(variable(values));
    });
}

// The name given to valueOf must be that of the variable's row, or the buttons would follow
// another value.
void addPlotVariable(const Rows& rows, const VariableOptions& options) {
    addVariable(rows, "Variable", "Variable", options);
    addBoundaryValues(rows, "Variable Boundary Values", valueOf("Variable"));
}

// Temperatures and their differences can share units but convert differently, so they are told
// apart first. Then both need units or both none, and a 1 must convert: Pa and psi agree, m and s
// do not.
bool areOfOneQuantity(const QString& variable, const QString& other) {
    const auto& handler = *yol::GuiUnitSystemHandler::instance();
    if (handler.isTemperatureDifference(variable) != handler.isTemperatureDifference(other))
        return false;
    const QString units = UnitsOffer::forVariable(variable).preferred,
                  otherUnits = UnitsOffer::forVariable(other).preferred;
    return units.isEmpty() == otherUnits.isEmpty() && NumberText{1, {}, units}.in(otherUnits);
}

Row addVariableValue(const Rows& rows, const QString& name, const QString& label, double share,
                     const VariableSource& variable) {
    const Row row = rows.row(name, label).unitsOf(variable.name).slider([variable](const Values& values, int) {
        const auto [min, max] = globalRange(values, variable);
        return Range::fromTexts(min, max);
    });
    // Tells a number that the user has just typed from one that was applied earlier.
    struct Seen {
        QString variable, typed; // and not applied yet
    };
    const auto seen = std::make_shared<Seen>();
    QObject::connect(&row.as<ParamWgt>(), &ParamWgt::stateChanged, [seen](const QString& text) { seen->typed = text; });
    return row.rule([row, share, variable, seen](const Values& values) {
        // Exchanged before any return, so that before is the variable of the previous run even if
        // that run was no edit. Otherwise the next edit would be compared with an outdated
        // variable.
        const QString now = variable.name(values), before = std::exchange(seen->variable, now);
        if (!values.isEdit())
            seen->typed.clear();
        const auto number = NumberText::parse(row->getValue());
        // The number stays if the variable did not change through an edit, if either name is
        // empty, or if the old units still suit the new variable.
        if (!values.isEdit() || now.isEmpty() || before.isEmpty() || !number || areOfOneQuantity(before, now))
            return;
        const QStringPair range =
            lacksGlobalRange(values, variable) ? localRange(values, variable) : globalRange(values, variable);
        // A number typed but not applied was meant for the new variable: 5 [Pa] becomes 5 [K] if K
        // is preferred now. An applied one belonged to the old variable and gives way to a place
        // in the new range, if there is one.
        if (row->getValue() == seen->typed)
            row->setValue(withUnits(number->digits, UnitsOffer::forVariable(now).preferred));
        else if (!range.first.isEmpty())
            row->setValue(placeWithin(range, share));
    });
}

// Proposes a value for as long as the user has not changed the row. The proposal may be renewed on
// later runs of the same start, for instance once a range is known.
void startWith(const Row& row, Reader<QString> find) {
    struct Start {
        int number = 0;
        QString value;
    };
    row.whileInSight([row, find = std::move(find), start = std::make_shared<Start>()](const Values& values) {
        if (!values.freshStart())
            return;
        // A new number marks another start, and the text found in the row then is the one to
        // compare with.
        if (std::exchange(start->number, values.freshStart()) != start->number)
            start->value = row->getValue();
        const QString found = row->getValue() == start->value ? find(values) : QString(); // else it is the user's own
        if (found.isEmpty())
            return;
        // Noted before it is set, so the next run takes it for a proposal and not for the user's
        // own text.
        start->value = found;
        row->setValue(found);
    });
}

// Without a range the empty text makes startWith leave the row alone and try again on its next
// run.
void startWithinRange(const Row& row, double share, const VariableSource& variable) {
    startWith(row, [share, variable](const Values& values) {
        const auto range = globalRange(values, variable);
        return range.first.isEmpty() ? QString() : placeWithin(range, share);
    });
}

void addVariableRange(const Rows& rows, const RangeRows& range) {
    const Row type = rows.row(range.type, "Range");
    type.choices([range, all = type.as<ComboParamWgt>().getChoices()](const Values& values) {
        Choices choices = all;
        if (!range.offersValueList)
            std::erase(choices, Choice("Value List"));
        // The engine then takes the local range for "Global", which thus comes back with the next variable.
        if (lacksGlobalRange(values, range.variable)) {
            // Relies on Global and Local being the first two choices. If Global is set, index 1
            // goes and Global stays under the label Local; otherwise index 0 goes. Either way one
            // Local is left and the value that is set keeps its choice.
            choices.front().text = translated("Local");
            choices.erase(choices.begin() + (values[range.type] == "Global"));
        }
        return choices;
    });
    startWithShownRange(type, range);
    const Rows typed = rows.section().shownIf(is(range.type, "User Specified"));
    // The same two labels again, but as mere display of the range that the engine has found.
    const Rows found = rows.section().shownIf(isOneOf(range.type, {"Global", "Local"}));
    for (const bool isMax : {false, true}) {
        const QString label = isMax ? range.maxLabel : range.minLabel;
        // Here isMax is also the share: false is 0 and true is 1, so after a change of quantity
        // each row starts at its own end of the new range.
        const Row end = addVariableValue(typed, isMax ? range.max : range.min, label, isMax, range.variable);
        if (isMax)
            end.notBelow(range.min);
        found.display(label, describeRangeEnd(range, isMax));
    }
}

// The user's own end is returned as typed. A variable without a global range is described by its
// local one even when Global is set, in keeping with the label in addVariableRange.
Reader<QString> describeRangeEnd(const RangeRows& range, bool isMax) {
    return [range, isMax](const Values& values) {
        if (values[range.type] == "User Specified")
            return values[isMax ? range.max : range.min];
        const bool isLocal = values[range.type] == "Local" || lacksGlobalRange(values, range.variable);
        return describeRangeEnd(range.variable.name(values),
                                (isLocal ? localRange : globalRange)(values, range.variable), isMax);
    };
}

// Both ends are checked together, so one bad end makes the other unknown too.
QString describeRangeEnd(const QString& variable, const QStringPair& range, bool isMax) {
    QString min, max;
    if (!yol::ValueUnitsUtilFunctions::validateRangeAndGetQuantitiesInPreferredUnits(variable, range, min, max))
        return QUserMsg("unknown");
    const auto end = NumberText::parse(isMax ? max : min);
    return end ? withUnits(end->value, end->units) : QString(QUserMsg("unknown"));
}
