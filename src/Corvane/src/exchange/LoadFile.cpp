/*
 * Writes loads for a structural solver, either as its text commands or as an XML document. Both
 * ways go through the timesteps in order. Commands are added to the file item by item, while the
 * XML is collected in one XMLLines and written at the end. The two halves of the XML must agree:
 * addLoadData refers to parameters by ids and writeXML describes them under the same ids, so both
 * have to keep the order time, entity number, other parameters.
 */
#include "Corvane/src/exchange/LoadFile.h"

#include "Corvane/src/structure/XMLLines.h"

#include <set>

namespace yol {

namespace {

// addItem appends to the text it is given. The separator goes in before each item but the first,
// so a count of 0 gives an empty string.
template <class AddItem>
std::string join(size_t count, std::string_view separator, AddItem addItem) {
    std::string text;
    for (size_t i = 0; i < count; ++i)
        addItem(i == 0 ? text : text += separator, i);
    return text;
}

std::string getParameterId(size_t index) {
    return "pa" + std::to_string(index + 1);
}

void addLoadData(XMLLines& xml, const LoadData& loads, const NumberFormat& format) {
    // The values decide the count: numbers and each list of parameters are read up to it, so they
    // must be at least as long.
    const size_t count = loads.values.size();
    const XMLElement reals("Data", {{"format", "float"}, {"type", "real"}}), integers("Data", {{"format", "integer"}});
    const auto listOf = [&](const std::vector<float>& values) {
        return join(count, " ", [&](std::string& text, size_t i) { format.add(text, values[i]); });
    };
    // Goes up with each parameter added: the times get pa1, the numbers pa2 and the first list of
    // parameters pa3.
    size_t index = 0;
    const auto addParameter = [&](const XMLElement& data, const std::string& list) {
        xml.open({"ParameterValue", {{"parameter", getParameterId(index++)}}});
        xml.add(data, list);
        xml.close();
    };
    xml.open({"LoadData", {{"detail", "ld1"}, {"time", loads.time}}});
    xml.add(reals, listOf(loads.values));
    if (count > 0) {
        // A list needs one entry for each value, so the one time is repeated: three values at time
        // 2 give "2, 2, 2".
        addParameter(reals, join(count, ", ", [&](std::string& text, size_t) { text += loads.time; }));
        addParameter(integers,
                     join(count, ", ", [&](std::string& text, size_t i) { addInteger(text, loads.numbers[i]); }));
        for (const std::vector<float>& values : loads.parameters)
            addParameter(reals, listOf(values));
    }
    xml.close();
}

void addDetails(XMLLines& xml, const XMLElement& details, const ExportDataItems::Parameter& what,
                const XMLElement::Attributes& ofUnits) {
    xml.open(details);
    xml.add("Name", what.name);
    if (what.units.empty()) {
        xml.add("Unitless", "");
    } else {
        xml.open({"Units", ofUnits});
        xml.open("Unit");
        xml.add("Name", what.units);
        xml.close();
        xml.close();
    }
    xml.close();
}

} // namespace

void ExportDataItems::writeCommands(ExportFile& file, const NumberFormat& format,
                                    const std::string& elementType) const {
    static const std::set<std::string> thermalElements = {"152", "154", "70", "90"};
    // Used for temperatures alone; the other commands address elements with sfe.
    const char* const nodeCommand = thermalElements.contains(elementType) ? "d," : "bf,";
    for (const LoadData& loads : timesteps)
        file.writeItems(loads.values.size(), [&](std::string& text, size_t i) {
            const auto addLine = [&](const char* word, const char* label, std::initializer_list<float> numbers) {
                addInteger(text += word, loads.numbers[i]);
                text += label;
                for (const float number : numbers)
                    format.add(text += ',', number);
                text += '\n';
            };
            const auto& more = loads.parameters;
            // Stress needs three lists in parameters and convection one. Convection is the one
            // load that takes two lines.
            switch (command) {
            case Command::stress:
                return addLine("sfe,", ",5,pres,0", {loads.values[i], more[0][i], more[1][i], more[2][i]});
            case Command::convection:
                addLine("sfe,", ",1,conv,1", {loads.values[i]});
                return addLine("sfe,", ",1,conv,2", {more[0][i]});
            case Command::heatFlux:
                return addLine("sfe,", ",1,hflux,0", {loads.values[i]});
            case Command::temperature:
                return addLine(nodeCommand, ",temp", {loads.values[i]});
            }
        });
}

void ExportDataItems::writeXML(ExportFile& file, const NumberFormat& format) const {
    XMLLines xml;
    xml.open({"ExternalLoad", {{"version", "12.0"}}});
    xml.open("LoadVariationData");
    xml.open("Load");
    xml.add("Name", name);
    for (const LoadData& loads : timesteps)
        addLoadData(xml, loads, format);
    xml.close();

    xml.open("Metadata");
    addDetails(xml, {"LoadDetails", {{"id", "ld1"}}}, {"Real Value", units}, {{"system", unitSystem}, {"name", units}});
    // The same order as in addLoadData, so Time gets pa1 and Entity Id pa2.
    std::vector<Parameter> all{{"Time", "s"}, {"Entity Id", ""}};
    all.insert(all.end(), parameters.begin(), parameters.end());
    for (size_t i = 0; i < all.size(); ++i) {
        XMLElement::Attributes ofUnits{{"name", all[i].units}};
        if (all[i].name == "Time")
            ofUnits.emplace_back("description", "Seconds");
        addDetails(xml, {"ParameterDetails", {{"id", getParameterId(i)}}}, all[i], ofUnits);
    }
    file.write("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n");
    // Metadata, LoadVariationData and ExternalLoad are still open here and are left to finish().
    file.write(xml.finish());
}

} // namespace yol
