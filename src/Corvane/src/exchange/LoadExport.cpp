// Loads for the structural solver: from the nodes of a structural surface to its elements, timestep by timestep.
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/ExportUnits.h"
#include "Corvane/src/exchange/LoadFile.h"
#include "Corvane/src/loading/TimeTravel.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "Corvane/src/structure/MetalBehind.h"
#include "Corvane/src/structure/ModelOnBoundary.h"
#include "Corvane/src/structure/TransferDiagnostics.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

using Command = ExportDataItems::Command;

// A row of the table below. The quantity type gives the units of the values; element type and
// title serve the warning in prepareSurface(), which reads the title only if the element type
// isn't null.
struct LoadKind {
    Command command;
    const char* quantityType;
    const char* elementType; // that can bear it; null: any
    const char* title;
};

// The three kinds of stress have equal rows. What sets them apart is their name, which
// collectStresses() compares, so a renamed key must be changed there, too.
const std::map<std::string, LoadKind> loadKinds = {
    {"Element Pressure", {Command::stress, "Pressure", "154", "Element Pressures"}},
    {"Element Shear", {Command::stress, "Pressure", "154", "Element Pressures"}},
    {"Element Stress", {Command::stress, "Pressure", "154", "Element Pressures"}},
    {"Element Convection", {Command::convection, "Heat Transfer Coefficient", "152", "Element Convection"}},
    {"Element Heat Flux", {Command::heatFlux, "Heat Flux in", "152", "Element Heat Flux"}},
    {"Node Temperature", {Command::temperature, "Temperature", nullptr, nullptr}}};

// Whether a boundary lies in nothing but solids. Where both sides of a wall have one name, it has the fluid's, too.
bool isOfMetal(GeometricZAQObject& boundary) {
    // The test for parts is needed because all_of is true for an empty list: a boundary without
    // geometry would count as metal.
    const std::vector<Geometry*> parts = boundary.getGeometry();
    return !parts.empty() && std::ranges::all_of(parts, [](const Geometry* part) {
        return PostGeometryVariableProvider::isSolid(part->getDomain());
    });
}

// How many data instances show all passages in which the flow of a domain goes on, or the next one of a cascade. 0
// where these are there.
int findMissingInstances(const std::string& domain) {
    const ZAQObject* object = ObjectDB::instance()->getObjectByPath(domain);
    const std::optional<Periods::Period> period = object ? Periods::find(*object) : std::nullopt;
    if (!period)
        return 0;
    // A period of 30 or -30 degrees gives 360 / 30 = 12 instances for the full circle. An angle of
    // 0 means a shift along a line, where no number closes the circle, so 2 show the neighbour.
    const int all = period->angle != 0 ? int(std::lround(360 / std::abs(period->angle))) : 2;
    // The repeats are looked for only if there are fewer instances than that. Without repeats
    // nothing is missing, however few there are.
    const bool isMissing = object->getIntValue("Number of Data Instances") < all &&
                           !DomainInstances::findRepeats(*object, *period, period->shift.length()).empty();
    return isMissing ? all : 0;
}

// Gathers the loads of one kind from a surface.
class LoadCollector {
  public:
    // Settles units and columns before any timestep is read. The columns named in items.parameters
    // must match what the collecting methods fill in: three direction components for stresses, one
    // temperature for convection, none for the others.
    LoadCollector(GeometricZAQObject& surface, const ZAQObject& settings, const std::string& name)
        : surface_(surface), type_(getTypeOfLoads(settings)) {
        const LoadKind& kind = loadKinds.at(name);
        const ExportUnits units(settings);
        toUnits_ = units.ofQuantity(kind.quantityType);
        toTemperature_ = units.ofQuantity("Temperature");
        if (kind.command == Command::stress) {
            // This may replace toUnits_, so it must come before items.units is copied from it
            // below.
            takeStressUnits(settings.getValue("VORYN Export Units"));
            items.parameters = {{"Real Vector I", ""}, {"Real Vector J", ""}, {"Real Vector K", ""}};
        } else if (kind.command == Command::convection) {
            items.parameters = {{"Temperature", toTemperature_.units}};
        }
        items.name = name;
        items.command = kind.command;
        items.units = toUnits_.units;
        items.unitSystem = units.getSystem();
    }

    // Where the surface lies now, and stays on its boundary however that moves.
    void takeGeometry() {
        // Must run before collect(), which uses geometry_ without a test. collectTimesteps() calls
        // it again after an update of the surface, when the mesh has other elements.
        geometry_ = VorynGeometry::find(surface_);
        if (!geometry_)
            refuseExport(UserMsg("'%1' has no geometry.").arg(surface_.getName()));
        if (geometry_->isMapped()) { // found now, before anything moves
            geometry_->getCorners();
            geometry_->getCornersInFlow();
        }
    }

    // Of the timestep that is loaded.
    void collect(const std::string& label) {
        surface_.deleteAllVariables(); // they follow the settings of EXPORT
        // Each call appends one set of loads. The reference holds because nothing else is appended
        // to timesteps before the call ends.
        LoadData& loads = items.timesteps.emplace_back();
        loads.time = label;
        // One list for each column, so that the collecting methods can address them by index.
        loads.parameters.resize(items.parameters.size());
        switch (items.command) {
        case Command::stress:
            return collectStresses(loads);
        case Command::convection:
            return collectConvection(loads);
        case Command::heatFlux:
            return collectHeatFlux(loads);
        case Command::temperature:
            return collectTemperatures(loads);
        }
    }

    ExportDataItems items;

  private:
    // Units given for stresses take precedence over those of the unit system, but must measure a
    // pressure. With a base of Pa, "MPa" gives a scale of 1e-6, so 2000000 becomes 2, while "K" is
    // refused.
    void takeStressUnits(const std::string& units) {
        if (units.empty())
            return;
        const UnitsConverter& converter = UnitsConverter::instance();
        const std::string base = converter.getBaseUnitsFromQuant("Pressure");
        if (!(converter.dimsFromUnits(units) == converter.dimsFromUnits(base)))
            refuseExport(UserMsg("Provided units (%1) do not match units of quantity to be exported.").arg(units));
        toUnits_ = ExportConversion::between(base, units);
    }

    // Comes first in the methods for stresses, convection and heat flux, which then go through
    // forEachElement() and its corners on the boundary. Temperatures of nodes do without it.
    void checkHasLoad(const std::string& load) const {
        if (!geometry_->isMapped())
            refuseExport(UserMsg("Required Variable '%1' does not exist.\nIt takes surface elements and an associated "
                                 "boundary.")
                             .arg(load + " on " + surface_.getName()));
    }

    // A surface that isn't mapped has no parts here and gives false. collectTemperatures() relies
    // on this: it names the boundary in its warning only after a true answer. One such wall among
    // the parts is enough.
    bool isWallToldByCells() const {
        const std::vector<Geometry*> parts =
            geometry_->isMapped() ? geometry_->getPartsOfBoundary() : std::vector<Geometry*>();
        return std::ranges::any_of(parts, [](Geometry* part) {
            return std::ranges::any_of(findBoundariesUnder(*part), [](Geometry* wall) { return isToldByCells(*wall); });
        });
    }

    // Those beside the boundary have no load. addValues(face, element) says whether the others have got one.
    template <class AddValues>
    void forEachElement(LoadData& loads, AddValues addValues) const {
        // addValues must append one value, and one to each column, if it returns true, and nothing
        // if it returns false. The element's number is appended only after a true answer, which
        // keeps numbers, values and columns in step.
        const ElementCorners& onBoundary = geometry_->getCorners();
        bool isAnyThere = false;
        // Counts through all face sets without a restart, and also past elements that are skipped,
        // because the arrays of loads are indexed by it. The number written to the file is the
        // set's own and may be quite different.
        size_t element = 0;
        for (const ShapeSet* set : geometry_->getFaceSets())
            for (size_t i = 0; i < set->size(); ++i, ++element)
                if (onBoundary.getAreas().getCover(element) > 0) {
                    isAnyThere = true;
                    if (addValues((*set)[i], element))
                        loads.numbers.push_back(set->getNum(i));
                }
        // The share is taken of all faces, including those beside the boundary: 150 loads on 200
        // faces leave 25 % missing.
        const double missing = 100 - 100.0 * static_cast<double>(loads.numbers.size()) / geometry_->getNumFaces();
        GeometricZAQObject& boundary = geometry_->getBoundary();
        // The metal is blamed only if some element does lie on the boundary and still none has a
        // load. If none lies there, the position is the more likely cause, which the next message
        // deals with.
        if (loads.numbers.empty() && isAnyThere && isOfMetal(boundary))
            refuseExport(UserMsg("'%1' gets no load from its boundary: '%2' belongs to a solid. Import it with the "
                                 "fluid's boundary on the other side of the joint.")
                             .arg(surface_.getName())
                             .arg(boundary.getName()));
        if (loads.numbers.empty())
            refuseExport(adviseOnPassages(
                UserMsg("No element of '%1' has a load. Does it lie on its boundary, with the right 'File Units'? "
                        "Where the mesh moves, show the timestep at which it does: from there it goes along.")
                    .arg(surface_.getName())));
        if (missing > 0)
            warnOfExport(
                adviseOnPassages(UserMsg("%1 of the surface elements have UNDEFINED values and were not written to the "
                                         "VORYN Load File.")
                                     .arg(StringUtilities::toString(missing, "%g") + " %")));
    }

    // A passage between two blades has one side of each.
    UserMsg adviseOnPassages(const UserMsg& trouble) const {
        // The first part whose domain lacks instances decides the advice, and parts without faces
        // are passed over. If there is none, the message returns as it came.
        for (const Geometry* part : geometry_->getPartsOfBoundary())
            if (const int instances = part->getNumFaces() > 0 ? findMissingInstances(part->getDomain()) : 0) {
                const UserMsg advice = UserMsg("%1 Where the model reaches into the next passage, as one side of a "
                                               "blade does, raise 'Number of Data Instances' of domain '%2'")
                                           .arg(trouble)
                                           .arg(StringUtilities::pathBaseName(part->getDomain()));
                // With 2 instances in all there is just one number to suggest. With 12, the advice
                // is 2 for the next passage, or 12 for the one before, which is the last copy in
                // the round.
                return instances == 2
                           ? UserMsg("%1.").arg(advice)
                           : UserMsg("%1 to 2, or to %2 if it reaches into the one before: copies go round in "
                                     "one direction.")
                                 .arg(advice)
                                 .arg(instances);
            }
        return trouble;
    }

    void collectStresses(LoadData& loads) const {
        checkHasLoad("Stress");
        const TripletYOLVector stresses = calculateElementStresses(*geometry_);
        const bool isWhole = items.name == "Element Stress", isPressure = items.name == "Element Pressure";
        forEachElement(loads, [&](const Shape& face, size_t element) {
            if (stresses[element].isUndefined())
                return false;
            // Stresses are split into the part along the face's normal and the rest. With normal
            // (0, 0, 1) and stress (3, 0, 4), the pressure is (0, 0, 4) of size 4 and the shear
            // (3, 0, 0) of size 3. "Element Stress" skips the split and has size 5.
            TripletD stress(stresses[element]);
            if (Triplet across; !isWhole) {
                face.getNormal(geometry_->getVertices(), across);
                TripletD normal(across);
                normal.normalize();
                // The normal enters twice, so its sign cancels out: the pressure keeps its
                // direction whichever way the face is turned.
                const TripletD pressure = normal * normal.dot(stress);
                stress = isPressure ? pressure : stress - pressure;
            }
            const double size = stress.length();
            // A stress of zero has no direction. It gets the x axis, which avoids a division by
            // zero and still writes a vector of length 1.
            const TripletD direction = size > 0 ? stress / size : TripletD(1, 0, 0);
            // Only the size has units to convert. The three components in the columns are those of
            // a unit vector.
            loads.values.push_back(static_cast<float>(toUnits_(size)));
            for (size_t c = 0; c < 3; ++c)
                loads.parameters[c].push_back(static_cast<float>(direction[c]));
            return true;
        });
    }

    void collectConvection(LoadData& loads) const {
        checkHasLoad("Wall Heat Transfer Coefficient");
        if (CaseObjects::getOrCreate("/EXPORT").getBoolValue("VORYN Specify Reference Temperature") &&
            isWallToldByCells())
            warnOfExport(
                UserMsg(
                    "The film coefficients of '%1' don't fit the bulk temperature: the results have temperatures in "
                    "the first cells beside '%2' alone, which clearly differ from that of the wall. If you know "
                    "this, make the variables 'Wall Heat Transfer Coefficient', such as HeatFlux / (700 [K] - 1300 "
                    "[K]), and 'Wall Adjacent Temperature', here 1300 [K], and specify no bulk temperature.")
                    .arg(surface_.getName())
                    .arg(geometry_->getBoundary().getName()));
        // The three arrays run parallel, with one entry for each element. Coefficient and
        // temperature are both needed for a load; the heat flux serves only the balance below.
        const auto [coefficients, temperatures, heatFluxes] = calculateElementConvection(*geometry_);
        const ElementAreas& areas = geometry_->getCorners().getAreas();
        const FloatYOLVector& faceAreas = geometry_->getFaceAreas();
        double heat = 0, missing = 0; // either way
        forEachElement(loads, [&](const Shape&, size_t element) {
            if (!isDefined(coefficients[element]) || !isDefined(temperatures[element]))
                return false;
            // The coefficient holds for the covered part but is written for the whole element, so
            // it shrinks with the cover: 100 on an element covered by half becomes 50, which
            // passes the same heat.
            const double ofWhole = coefficients[element] * areas.getCover(element);
            // Flux times covered area gives the heat of the element. It counts as missing if the
            // coefficient isn't above zero, because the file then gets 0 and the solver would see
            // no heat there.
            if (isDefined(heatFluxes[element])) {
                const double flow = std::abs(heatFluxes[element]) * areas.getCover(element) * faceAreas[element];
                heat += flow;
                missing += ofWhole > 0 ? 0 : flow;
            }
            // Negative coefficients are written as 0. The element stays in the file with its
            // temperature.
            loads.values.push_back(static_cast<float>(std::max(0.0, toUnits_(ofWhole))));
            loads.parameters[0].push_back(static_cast<float>(toTemperature_(temperatures[element])));
            return true;
        });
        // Up to 0.01 % of the heat may be lost without a warning. If there is no heat at all, 0 >
        // 0 is false, so the division in the message is never reached.
        if (missing > 1e-4 * heat)
            warnOfExport(
                UserMsg("The film coefficients of '%1' leave out %2 % of its heat, which flows against the difference "
                        "between the temperatures of the wall and the fluid. Choose another bulk temperature, or a "
                        "'Supplemental HTC', which brings this heat with temperatures of its own.")
                    .arg(surface_.getName())
                    .arg(StringUtilities::toString(100 * missing / heat, "%.3g")));
        writeConvectionExportDiagnostics(*geometry_, items.unitSystem, type_);
    }

    // By ascending element number, each once.
    void collectHeatFlux(LoadData& loads) const {
        checkHasLoad("Heat Flux");
        const std::vector<double> fluxes = calculateElementHeatFluxes(*geometry_);
        // Unlike film coefficients, fluxes keep their sign and are not scaled by the cover here.
        forEachElement(loads, [&](const Shape&, size_t element) {
            if (fluxes[element] == UNDEFINED)
                return false;
            loads.values.push_back(static_cast<float>(toUnits_(fluxes[element])));
            return true;
        });
        // Number and value are paired for the sort, so that each flux stays with its element. This
        // suffices because heat fluxes have no further columns, which would have to be moved
        // along.
        std::vector<std::pair<int, float>> elements;
        for (size_t i = 0; i < loads.values.size(); ++i)
            elements.emplace_back(loads.numbers[i], loads.values[i]);
        // The sort is stable, so of elements with the same number the one found first is kept: (7,
        // a), (3, b), (7, c) becomes (3, b), (7, a).
        std::ranges::stable_sort(elements, {}, &std::pair<int, float>::first);
        loads.numbers.clear();
        loads.values.clear();
        for (const auto& [number, flux] : elements)
            if (loads.numbers.empty() || loads.numbers.back() != number) {
                loads.numbers.push_back(number);
                loads.values.push_back(flux);
            }
    }

    // Nodes without a temperature get the average of the others.
    void collectTemperatures(LoadData& loads) const {
        if (isWallToldByCells())
            warnOfExport(
                UserMsg("The nodes get the temperatures of the first cells beside '%1', which clearly differ from "
                        "that of the wall. The results don't tell this.")
                    .arg(geometry_->getBoundary().getName()));
        // There is one temperature for each node, converted in place. All that follows, including
        // the average and the diagnostics, is therefore in the units of the file.
        FloatYOLVectorConcrete temperatures = takeTemperatures(*geometry_, type_);
        convertArray(temperatures.data(), temperatures.size(), toUnits_.scale, toUnits_.offset);
        const auto defined = static_cast<double>(std::ranges::count_if(temperatures, isDefined));
        // This also guards the average below, which divides by the number of defined values.
        if (defined == 0)
            refuseExport(UserMsg("No node of '%1' has a temperature. Does it lie in the results, with the right 'File "
                                 "Units'?")
                             .arg(surface_.getName()));
        const ValueSummary summary = summarise(temperatures);
        // If three of four nodes have 300, 310 and 320, the average is 930 / 3 = 310 and the
        // percentage 75. The fourth node is then written with 310.
        const NodeTemperatures nodes{toUnits_.units, summary.sum / defined, summary.max, summary.min,
                                     100 * defined / static_cast<double>(temperatures.size())};
        if (nodes.percentage < 100)
            warnOfExport(UserMsg("Only %1 % of the nodes have a temperature. The others get the average.")
                             .arg(nodes.percentage));
        // All nodes are written, with or without a temperature of their own, so that numbers and
        // values have the same length. Both must be in the order of the geometry's nodes.
        loads.numbers = geometry_->getNodeNumbers();
        for (const float temperature : temperatures)
            loads.values.push_back(isDefined(temperature) ? temperature : static_cast<float>(nodes.average));
        writeTemperatureExportDiagnostics(*geometry_, nodes, type_);
    }

    GeometricZAQObject& surface_;
    // Null until takeGeometry() has been called.
    VorynGeometry* geometry_ = nullptr;
    // Passed on when temperatures are taken and when diagnostics are written. The element loads
    // are calculated from the geometry alone.
    VarType type_;
    ExportConversion toUnits_, toTemperature_;
};

// --- What is asked for

GeometricZAQObject& findSurface(const ZAQObject& settings) {
    // An empty list has been refused by extractLocationList() already, so front() exists.
    const std::vector<GeometricZAQObject*> locations = extractLocationList(settings.getValue("VORYN Export Locator"));
    if (locations.size() > 1)
        refuseExport(UserMsg("Locator list for VORYN export has more than one item: %1.").arg(locations.size()));
    if (locations.front()->getValue("Option") != "VORYN")
        refuseExport(UserMsg("The location is not an VORYN Geometry file."));
    return *locations.front();
}

// A boundary that is specified by name but can't be found is refused here. Without one the result
// may be null, which the callers have to allow for.
GeometricZAQObject* findBoundary(const GeometricZAQObject& surface) {
    const std::string name = surface.getValue("Associated Boundary");
    if (surface.getBoolValue("Associated Boundary Specified") && !name.empty() && !GeometricZAQObject::find(name))
        refuseExport(UserMsg("Cannot resolve which case has a boundary named '%1'.").arg(name));
    return VorynGeometry::findBoundary(surface);
}

// Whose loads the surface bears. "" without results.
std::string findCase(const GeometricZAQObject& surface, const GeometricZAQObject* boundary,
                     const std::vector<int>& timesteps) {
    // A boundary below a case names that case by its parent path. Otherwise the surface itself is
    // asked.
    const bool isOfResults = boundary && !boundary->getParentPath().empty();
    const std::string name =
        isOfResults ? StringUtilities::pathBaseName(boundary->getParentPath()) : findCaseOfLoads(surface);
    // Without results there can still be an export of what the surface has now, but timesteps need
    // a case to go to. With a list of them, the empty name leads to the refusal below.
    if (name.empty() && timesteps.empty())
        return "";
    const TROVDIImp* results = name.empty() ? nullptr : OpenCases::getDI("", name);
    if (!results)
        refuseExport(UserMsg("DataInterface not found."));
    // The whole list is checked before the first step is loaded, so that a wrong number at its end
    // doesn't waste the work on the others.
    if (!std::ranges::all_of(timesteps, [&](int step) { return results->getTransientInfoMap().contains(step); }))
        refuseExport(UserMsg("A 'TROV Timestep' has been specified that not all cases being considered have."));
    // The warning is left out if the boundary is given by a path with a case, for then the choice
    // was explicit.
    if (const std::string own = findMissingOwnCase(surface);
        !own.empty() && getPathOfCase(surface.getValue("Associated Boundary")).empty())
        warnOfExport(UserMsg("'%1' was made for '%2', which is not loaded. Its loads are those of '%3'.")
                         .arg(surface.getName())
                         .arg(own)
                         .arg(name));
    return name;
}

// Changes the surface itself, so it must run before takeGeometry(). What it turns off here stays
// off after the export.
void prepareSurface(GeometricZAQObject& surface, const LoadKind& kind) {
    if (kind.command == Command::convection && surface.getBoolValue("Maintain Conservative Values")) {
        ZAQBuilder text(surface.getPath());
        text.addParam("Maintain Conservative Values", "false");
        text.popAll();
        ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
        warnOfExport(
            UserMsg("The 'Maintain Conservative Heat Flows' parameter\nhas been turned off, so that Heat Fluxes "
                    "are consistent\nwith the transferred convection coeffients."),
            errorType::information);
    }
    // A surface that didn't fully find its boundary gets another try before its loads are read.
    if (const VorynGeometry* model = VorynGeometry::find(surface); model && model->getSuccessPercentage() < 100)
        bringOntoBoundary(surface);
    updateVariableDescriptions(surface.getName());
    if (kind.elementType && surface.getValue("Surface Element Type") != kind.elementType)
        warnOfExport(
            UserMsg("Exporting %1 on surface other than a SURF%2 VORYN surface.\nExport will attempt to proceed.")
                .arg(kind.title)
                .arg(kind.elementType));
}

// What the structural solver knows each set of loads by, when the user names no times: that of the flow, in seconds.
std::string getTimeOfFlow(const std::string& caseName) {
    if (caseName.empty())
        return "0";
    const TROVDIImp& results = *OpenCases::getDI("", caseName);
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    // The time is that of the timestep now loaded, so in a series this must be called after
    // travelling there. A timestep that the results don't list counts as 0.
    const double time = shown == timesteps.end() ? 0 : shown->second.time;
    // The solver gets seconds whatever units the case has: 500 ms become "0.5".
    return StringUtilities::toString(Quantity(time, getTimeUnits(caseName)).convertTo("s").getVal(), "%.14g");
}

// Those of the user, one for each timestep; or none.
Names readLabels(const ZAQObject& settings, size_t timesteps) {
    Names labels = StringUtilities::splitValue(settings.getValue("VORYN Timestep List"));
    // The labels are used all or not at all. Two times for three timesteps are reported and
    // dropped, as nothing tells which one is lacking.
    if (labels.size() == timesteps || labels.empty())
        return labels;
    reportMissingInExport(UserMsg("'VORYN Timestep List' needs one time for each of 'TROV Timestep List'. The loads "
                                  "have the times of the flow instead."));
    return {};
}

// Has the mesh other elements at some of the timesteps than now?
bool isRemeshed(const std::string& caseName, const std::vector<int>& timesteps) {
    // Needs a loaded case, since the pointer isn't tested. findCase() sees to this by refusing
    // timesteps without results.
    const TROVDIImp& results = *OpenCases::getDI("", caseName);
    return std::ranges::any_of(timesteps, [&](int step) { return results.configurationChangedSince(step); });
}

void collectTimesteps(LoadCollector& collector, GeometricZAQObject& surface, const std::string& caseName,
                      const std::vector<int>& timesteps, const Names& labels) {
    ProgressTracker progress(UserMsg("Export"), false);
    // All steps are announced before the first one starts, with equal weight, so that the share
    // done can be told from the outset.
    for (size_t i = 0; i < timesteps.size(); ++i)
        progress.add(std::to_string(i), 1, 0);
    // Must be asked before the journey begins, as it compares the timesteps with the one loaded
    // now.
    const bool isFoundAnew = isRemeshed(caseName, timesteps);
    TimeTravel travel({isFoundAnew ? surface.getPath() : CaseObjects::getReader().getPath()});
    for (size_t i = 0; i < timesteps.size(); ++i) {
        progress.start(std::to_string(i));
        progress.throwWhenAborted();
        if (!travel.goTo(caseName, timesteps[i]))
            refuseExport(CaseObjects::describeMissingTimestep(timesteps[i], caseName));
        // With the same mesh, the geometry found at the start serves all timesteps. Otherwise its
        // elements no longer match, so the surface is updated first and its geometry looked up
        // after that.
        if (isFoundAnew) {
            surface.update();
            collector.takeGeometry();
        }
        collector.collect(labels.empty() ? getTimeOfFlow(caseName) : labels[i]);
    }
    // The loads are complete by now, so a failed return is worth a warning but not the loss of the
    // export.
    if (!travel.goBack())
        warnOfExport(UserMsg("The cases could not be put back to their timesteps."));
}

} // namespace

// First come the checks, then the changes to the surface, then the loads and last the file. All
// timesteps are gathered in memory before anything is written, so a refusal on the way leaves no
// half set of loads in the file.
void exportVorynVariableData(ExportFile& file, const ZAQObject& settings) {
    const std::string name = settings.getValue("VORYN Export Data"), format = settings.getValue("VORYN File Format");
    // The constructor of LoadCollector and the call of prepareSurface() look the name up with
    // at(), so an unknown one has to be refused here with a list of those known.
    if (!loadKinds.contains(name))
        refuseValue("VORYN Export Data", name, getKeys(loadKinds));
    if (format != "VORYN" && format != "Simulation")
        refuseValue("VORYN File Format", format, {"VORYN", "Simulation"});
    const NumberFormat numbers(settings, std::chars_format::general);
    GeometricZAQObject& surface = findSurface(settings);
    GeometricZAQObject* boundary = findBoundary(surface);
    // A path points to one particular boundary, so the metal side is then accepted as a choice. A
    // bare name isn't that clear, and heat fluxes taken from the wrong side would have the
    // opposite sign.
    const bool isNamedByPath = surface.getValue("Associated Boundary").starts_with('/');
    if (name == "Element Heat Flux" && boundary && !isNamedByPath && isOfMetal(*boundary))
        refuseExport(UserMsg("Heat fluxes should be exported from the fluid side of the interface.\nThe sign should be "
                             "switched when applying as a load in Stavra."));
    // An empty list means the timestep that is loaded now, and no travelling.
    const std::vector<int> timesteps = settings.getValue("TROV Timestep List").empty()
                                           ? std::vector<int>()
                                           : settings.getIntArray("TROV Timestep List");
    const std::string caseName = findCase(surface, boundary, timesteps);
    LoadCollector collector(surface, settings, name);

    prepareSurface(surface, loadKinds.at(name));
    collector.takeGeometry();
    // Without a list of timesteps there is still one set of loads, so one label is accepted for
    // it.
    const Names labels = readLabels(settings, std::max<size_t>(timesteps.size(), 1));
    if (timesteps.empty())
        collector.collect(labels.empty() ? getTimeOfFlow(caseName) : labels[0]);
    else
        collectTimesteps(collector, surface, caseName, timesteps, labels);
    if (format == "VORYN" && timesteps.size() > 1)
        warnOfExport(UserMsg("The commands don't tell the time: for the structural solver, the loads of each timestep "
                             "take the place of those before. Only the format 'Simulation' keeps them apart."));
    // Commands need the surface's element type as well; the XML is written from the collected
    // items alone.
    if (format == "VORYN")
        collector.items.writeCommands(file, numbers, surface.getValue("Surface Element Type"));
    else
        collector.items.writeXML(file, numbers);

    surface.colourSchedulerFired(); // it may show loads that have changed with the settings
    surface.calculate("render");
}

} // namespace yol
