/*
 * Writes XML records that set the values on a boundary beside those on the structural surface, for
 * imports and for exports of convection and temperatures. The public functions hand writeRecord a
 * lambda that fills the record. It does nothing if the surface names no file, and otherwise puts
 * the finished record before the end tag of that file. Within a record the side of the flow comes
 * first, then changeSides, then the side of the structure, so these calls have to keep their
 * order. Undefined values are left out of sums and averages.
 */
#include "Corvane/src/structure/TransferDiagnostics.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/structure/LoadedPart.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/structure/XMLLines.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <fstream>

namespace yol {

namespace {

using Parts = std::vector<Geometry*>;

// The %1 takes the message of the error that writeRecord catches.
constexpr const char* exportFailed =
    "Export succeeded, although could not create Export Diagnostics file\nbecause of the following errors:\n%1";

// --- The file

void appendRecord(const std::string& file, const std::string& record) {
    // A missing file is no error and leads to a new one. A file that exists but can't be opened
    // has to stop here, or the new record would replace what it holds.
    std::ifstream old = openInput(file);
    if (!old && YOLFile::exists(file))
        throw file::error(UserMsg("Cannot read the file '%1'.").arg(file));
    std::string text;
    for (std::string line; std::getline(old, line);) {
        // The line with the end tag is dropped together with whatever follows it, and the tag is
        // written again after the new record. The line break put in its place sets the new record
        // apart from the one before.
        if (line.find("</TROV2VORYN>") != std::string::npos) {
            text += '\n';
            break;
        }
        text += line + '\n';
    }
    // White space alone counts as an empty file. Other text has to contain the root tag, so a file
    // of another kind named by mistake isn't overwritten.
    if (StringUtilities::trimmed(text).empty())
        text = "<TROV2VORYN>\n";
    else if (text.find("<TROV2VORYN>") == std::string::npos)
        throw file::error(
            UserMsg("'%1' holds something else than records of transfers, and stays as it is.").arg(file));
    YOLFile::replaceContents(file, text + record + "</TROV2VORYN>\n\n");
}

void writeRecord(const VorynGeometry& surface, const char* kind, const char* failure,
                 const std::function<void(XMLLines&)>& fill) {
    const std::string file = surface.getSurface().getValue("VORYN Diagnostics File");
    if (file.empty())
        return;
    try {
        // The record is filled completely before the file is touched, so an error while filling
        // leaves the file as it was.
        XMLLines record(1);
        // This element is not closed here or by the fill functions; it is still open when finish()
        // is called.
        record.open(kind);
        fill(record);
        appendRecord(file, record.finish());
    } catch (const Error& error) {
        warn(UserMsg(failure).arg(error.getMessage()));
    }
}

void addFiles(XMLLines& record, const VorynGeometry& surface, const Names& domains) {
    // The first domain stands for the case: its parent path is taken as that of the case, and the
    // last part of this as the name. Without domains the name is empty.
    const std::string casePath = domains.empty() ? "" : ZAQPath(domains.front()).getParentPath();
    record.add("TROVFILE", OpenCases::getFileForCase(StringUtilities::pathBaseName(casePath)));
    record.add("VORYNFILE", surface.getSurface().getValue("Input File"));
}

// Up to the opening of the boundary's side.
void beginSurfaceRecord(XMLLines& record, const VorynGeometry& surface) {
    // getDomainsOfBoundary() throws for a surface that isn't mapped, so this needs a mapping.
    addFiles(record, surface, surface.getDomainsOfBoundary());
    const auto options = SurfaceMapping::Options::fromPreferences();
    record.add("OCTREEMAPPINGUSED", StringUtilities::boolToString(options.usesLayer));
    record.add("OCTREEMAPPINGTOLERANCE", options.layerTolerance);
    record.open({"TROV-RESULTS", {{"location", surface.getBoundary().getName()}}});
}

void changeSides(XMLLines& record, const VorynGeometry& surface) {
    // Closes TROV-RESULTS and opens its counterpart on the same level. It has to be called once
    // per record, when nothing inside that element is still open.
    record.close();
    record.open({"VORYN-LOAD", {{"location", surface.getSurface().getName()}}});
}

// --- Numbers

double convert(double value, const char* quantityType, const std::string& units) {
    // Expects the value in the base unit of its quantity. It passes through float, which leaves
    // about seven digits.
    const UnitsConverter& converter = UnitsConverter::instance();
    return converter.convertUnits(converter.getBaseUnitsFromQuant(quantityType), units, static_cast<float>(value));
}

std::string inColumn(double value) {
    // Right-aligned, at least 12 characters wide, with six significant digits: 293.15 gets six
    // blanks in front, and 1234567 becomes 1.23457e+06.
    return StringUtilities::toString(value, "%12g");
}

TripletD addUp(const TripletYOLVector& forces) {
    TripletD sum;
    for (const Triplet& force : forces)
        if (!force.isUndefined())
            sum += TripletD(force);
    return sum;
}

// Of the defined values of a variable; vertices count by their areas, or all alike.
struct Statistics {
    double sum = 0, weights = 0;
    // The first defined value replaces both. If there is none, these limits remain and
    // getAverage() returns UNDEFINED.
    float minimum = FLT_MAX, maximum = -FLT_MAX;

    // Values of all parts go into one sum, so the result isn't a mean of the parts' means. With
    // 300 on an area of 1 and 400 on an area of 3, the average is 1500 / 4 = 375; with byArea
    // false it is 350.
    Statistics(const std::string& variable, const Parts& parts, VarType type, bool byArea = true) {
        for (Geometry* part : parts) {
            const FloatYOLVectorConcrete values = GeomVariableUtils::calculateBulkVariable(variable, *part, type);
            // Areas are per vertex and share the index of the values.
            const FloatYOLVector* areas = byArea ? &part->getVertexAreas() : nullptr;
            for (size_t i = 0; i < values.size(); ++i)
                if (isDefined(values[i]))
                    add(values[i], areas ? (*areas)[i] : 1);
        }
    }
    void add(float value, double weight) {
        sum += value * weight;
        weights += weight;
        minimum = std::min(minimum, value);
        maximum = std::max(maximum, value);
    }
    double getAverage() const { return weights > 0 ? sum / weights : UNDEFINED; }
};

// The mean over the areas of a structural surface that lie on its boundary.
double average(VorynGeometry& surface, const std::string& variable, VarType type) {
    // If make() returns null, the whole surface is averaged instead. The part has to live until
    // the statistics are done, as these keep no values of their own parts.
    const std::unique_ptr<LoadedPart> part = LoadedPart::make(surface);
    return Statistics(variable, {part ? part.get() : static_cast<Geometry*>(&surface)}, type).getAverage();
}

// --- Temperatures

void addSurfaceTemperatures(XMLLines& record, VorynGeometry& surface, const NodeTemperatures& nodes, VarType type) {
    const XMLElement::Attributes units{{"units", nodes.units}};
    // For values in base units, as the variables have them. The figures in "nodes" are already in
    // nodes.units and are written without conversion.
    const auto converted = [&](double value) { return convert(value, "Temperature", nodes.units); };
    const Statistics flow("Temperature", surface.getPartsOfBoundary(), type);
    beginSurfaceRecord(record, surface);
    record.add({"TEMPAVERAGE", units}, converted(flow.getAverage()));
    record.add({"MAXIMUMTEMPERATURE", units}, converted(flow.maximum));
    record.add({"MINIMUMTEMPERATURE", units}, converted(flow.minimum));
    changeSides(record, surface);
    record.add("PERCENTAGEDEFINED", inColumn(nodes.percentage));
    // A mean over areas, next to the mean over nodes below. The two differ where the mesh of the
    // structure is finer in some places.
    record.add({"TEMPAVERAGE", units}, converted(average(surface, "Temperature", type)));
    record.add({"AVERAGENODETEMPERATURE", units}, inColumn(nodes.average));
    record.add({"MAXIMUMTEMPERATURE", units}, inColumn(nodes.maximum));
    record.add({"MINIMUMTEMPERATURE", units}, inColumn(nodes.minimum));
}

void addVolumeTemperatures(XMLLines& record, VorynGeometry& surface, const NodeTemperatures& nodes, VarType type) {
    const Names domains = surface.getSurface().getAvailableDomainNameList();
    Parts meshes;
    Names names;
    // A domain without geometry is left out of the values and of the names, so the location lists
    // just the domains that were counted.
    for (const std::string& domain : domains)
        if (Geometry* mesh = DataStorage::instance()->getGeometry(domain)) {
            meshes.push_back(mesh);
            names.push_back(StringUtilities::pathBaseName(domain));
        }
    // Vertices count alike here, not by areas as on a surface.
    const Statistics flow("Temperature", meshes, type, false);
    const auto converted = [&](double value) { return convert(value, "Temperature", nodes.units); };
    const auto addSide = [&](double average, double maximum, double minimum) {
        record.add("AVERAGETEMPERATURE", inColumn(average));
        record.add("MAXIMUMTEMPERATURE", inColumn(maximum));
        record.add("MINIMUMTEMPERATURE", inColumn(minimum));
    };
    // beginSurfaceRecord() would ask for the boundary, which a volume transfer can do without, so
    // the files are added directly.
    addFiles(record, surface, domains);
    record.open("VOLUME-MAPPING-STATISTICS");
    record.add("PERCENTAGEMAPPED", inColumn(nodes.percentage));
    record.open({"TROV-RESULTS", {{"location", StringUtilities::vectorToString(names, ',')}}});
    addSide(converted(flow.getAverage()), converted(flow.maximum), converted(flow.minimum));
    changeSides(record, surface);
    addSide(nodes.average, nodes.maximum, nodes.minimum);
}

} // namespace

void writeImportDiagnostics(VorynGeometry& surface, int successPercentage) {
    constexpr const char* failure =
        "Import succeeded, although could not create Projection Statistics file\nbecause of the following errors:\n%1";
    writeRecord(surface, "IMPORT-DIAGNOSTICS", failure, [&](XMLLines& record) {
        const std::string units = EngineUnitSystemHandler::instance()->getPreferredUnitFor("Force");
        const auto addForce = [&](const TripletD& force) {
            // Gives three elements, marked X, Y and Z for c = 0, 1 and 2.
            for (size_t c = 0; c < 3; ++c)
                record.add({"FORCE", {{"component", std::string(1, "XYZ"[c])}, {"units", units}}},
                           convert(force[c], "Force", units));
        };
        // Both sides are total forces, so they can be compared although the two meshes have
        // different vertices.
        TripletD ofFlow;
        for (Geometry* part : surface.getPartsOfBoundary())
            ofFlow += addUp(getFlowForces(*part, "Force"));
        beginSurfaceRecord(record, surface);
        addForce(ofFlow);
        changeSides(record, surface);
        record.add({"PROJECTION-SUCCESS", {{"type", "percentage"}}}, successPercentage);
        // Relies on the mapping: makeOwnVariable() calculates "Force" for a mapped model.
        addForce(addUp(*GeomVariableUtils::getVectors(surface.getVariable("Force"), VarType::Current)));
    });
}

void writeConvectionExportDiagnostics(VorynGeometry& surface, const std::string& unitSystem, VarType type) {
    writeRecord(surface, "EXPORT-DIAGNOSTICS", exportFailed, [&](XMLLines& record) {
        // Both sides go through this function and differ just in how they average, so they share
        // tags and units. The units are those of the given unit system, not the preferred ones
        // that the import uses.
        const auto addSide = [&](const std::function<double(const char*)>& getAverage) {
            const auto add = [&](const char* tag, const char* variable, const char* quantityType) {
                const std::string units = EngineUnitSystemHandler::instance()->getUnitsFor(unitSystem, quantityType);
                record.add({tag, {{"units", units}}}, convert(getAverage(variable), quantityType, units));
            };
            add("BULKTEMPAVERAGE", "Wall Adjacent Temperature", "Temperature");
            add("CONVECTIONFILMCOEFF", "Wall Heat Transfer Coefficient", "Heat Transfer Coefficient");
        };
        const Parts flow = surface.getPartsOfBoundary();
        double heat = 0;
        for (Geometry* part : flow)
            heat += getHeatFlow(surface, *part);
        // Compared in watts, so the limit doesn't depend on the base units. FLT_EPSILON is about
        // 1.2e-7: 1e-8 W counts as zero, 0.001 W doesn't.
        if (std::abs(convert(heat, "Power", "W")) < FLT_EPSILON)
            warn(UserMsg("NOTE: The transfer diagnostics reports zero Heat Flow.\nThis may be due to an adiabatic "
                         "boundary setting."));
        beginSurfaceRecord(record, surface);
        addSide([&](const char* variable) { return Statistics(variable, flow, type).getAverage(); });
        changeSides(record, surface);
        addSide([&](const char* variable) {
            // On the structure the loads carry the name of the surface at their end, which is how
            // makeOwnVariable() recognises them.
            return average(surface, variable + (" on " + surface.getSurface().getName()), type);
        });
    });
}

void writeTemperatureExportDiagnostics(VorynGeometry& surface, const NodeTemperatures& nodes, VarType type) {
    // Without a mapping there is no boundary to compare with, so such a surface gets neither
    // record nor warning unless it uses the domains. The two functions take the same arguments, so
    // one call serves for both.
    const bool isVolume = surface.getSurface().getBoolValue("VORYN Volumetric Temperature Transfer");
    if (isVolume || surface.isMapped())
        writeRecord(surface, "EXPORT-DIAGNOSTICS", exportFailed, [&](XMLLines& record) {
            (isVolume ? addVolumeTemperatures : addSurfaceTemperatures)(record, surface, nodes, type);
        });
}

} // namespace yol
