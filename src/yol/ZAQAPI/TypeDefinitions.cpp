/*
 * Turns the text of definition files into object types and parameters that can be looked up by
 * name. TypeDefinitions::load copies the tables and lets a TypeDefinitionReader work on the copy:
 * read() stores the blocks of every source as they stand, then resolveAll() makes facets and types
 * out of all blocks, old and new. Only when that has succeeded does the copy replace the tables.
 * The finished definitions are const and shared, so whoever holds one keeps it through a later
 * load or clear.
 */
#include "yol/ZAQAPI/TypeDefinitions.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

bool TypeDefinition::isA(const std::string& category) const {
    // The binary search needs sorted categories; resolve() sorts them as its last change to them.
    return std::binary_search(categories.begin(), categories.end(), category);
}

int TypeDefinition::indexOf(const std::string& parameter) const {
    const auto found = parameterIndex.find(parameter);
    return found == parameterIndex.end() ? -1 : found->second;
}

int TypeDefinition::eventIndex(const std::string& event) const {
    const auto found = std::find(events.begin(), events.end(), event);
    return found == events.end() ? -1 : static_cast<int>(found - events.begin());
}

// Reads the sources into the tables and then makes the definitions out of them.
class TypeDefinitionReader {
  public:
    using Block = TypeDefinitions::Block;
    using Tables = TypeDefinitions::Tables;

    explicit TypeDefinitionReader(Tables& tables) : tables_(tables) {}

    void read(const TypeDefinitions::Source& source) {
        // One entry per block not yet ended, innermost last. The pointers lead into std::map
        // nodes, which stay where they are while others are added.
        std::vector<Block*> open; // the RULES block stands as null
        ZAQLineReader line(source.text);
        while (line.next()) {
            Block here{source.name, line.line, {}, {}};
            if (line.type == MiniZAQParser::OBJECT)
                open.push_back(openBlock(open, std::string(line.name), std::string(line.value), here));
            else if (line.type == MiniZAQParser::END && !open.empty())
                open.pop_back();
            else if (line.type == MiniZAQParser::PARAMETER && !open.empty() && open.back())
                open.back()->settings[std::string(line.name)] = line.value;
            else
                fail(here, UserMsg("Syntax error near '%1'.").arg(line.text));
        }
        if (!open.empty())
            fail({source.name, line.line, {}, {}}, UserMsg("END is missing."));
    }

    void resolveAll() {
        // Everything derived is made anew, because a replaced group or parameter can change types
        // that came from earlier sources. The facets come first, since resolve() looks them up.
        tables_.types.clear();
        tables_.facets.clear();
        for (const auto& [name, block] : tables_.parameters)
            tables_.facets[name] = makeFacets(name, ParameterFacets(), block);
        for (const auto& [name, block] : tables_.objects)
            resolve(name, block);
    }

  private:
    // Being noreturn, it lets callers go on as if the test had passed, without a return of their
    // own.
    [[noreturn]] static void fail(const Block& where, const UserMsg& what,
                                  const CodePlace& place = CodePlace::current()) {
        throw zaq::invalid(UserMsg("%1, line %2: %3").arg(where.source).arg(where.line).arg(what), place);
    }

    Block* openBlock(const std::vector<Block*>& open, const std::string& type, const std::string& name,
                     const Block& here) {
        // Only the outermost block may be RULES, so null can stand only at the bottom of the
        // stack, and open.back() is a real block at depth 2.
        if (open.empty() && type == "RULES")
            return nullptr;
        std::map<std::string, Block>* table = nullptr;
        if (open.size() == 1 && type == "OBJECT")
            table = &tables_.objects;
        else if (open.size() == 1 && type == "GROUP")
            table = &tables_.groups;
        else if (open.size() == 1 && type == "PARAMETER")
            table = &tables_.parameters;
        else if (open.size() == 2 && type == "PARAMETER")
            table = &open.back()->parameters;
        if (!table || name.empty())
            fail(here, UserMsg("'%1' cannot stand here.").arg(type + ": " + name));
        // Replaces an earlier block of that name as a whole; settings and inner parameters of the
        // old one are not merged in.
        return &((*table)[name] = here);
    }

    using Setting = std::function<void(const std::string&)>;
    // Hands each setting of the block to the function known for its name. A setting that is dealt
    // with elsewhere still needs an entry that does nothing, as "Same As" has, or it would be
    // refused.
    static void apply(const Block& block, const std::map<std::string, Setting>& known) {
        for (const auto& [name, value] : block.settings) {
            const auto setting = known.find(name);
            if (setting == known.end())
                fail(block, UserMsg("'%1' is not a known setting.").arg(name));
            setting->second(value);
        }
    }

    static ParameterFacets::Range readRange(const std::string& text, const Block& block) {
        const Names ends = StringUtilities::splitValue(text);
        ParameterFacets::Range range{};
        // The count is tested first, so both ends exist when they are read. "2, 1000000" and "3,
        // 3" are ranges, "5, 2" is not.
        if (ends.size() != 2 || !StringUtilities::toNumber(ends[0], range.min) ||
            !StringUtilities::toNumber(ends[1], range.max) || range.min > range.max)
            fail(block, UserMsg("'%1' is not a range of whole numbers.").arg(text));
        return range;
    }

    // Lays the settings of the block over the facets passed in, which are a copy. If those say
    // Logical with default On and the block holds only "Default Value = Off", the result is
    // Logical with default Off. Lists such as the allowed values are replaced, not extended.
    static std::shared_ptr<const ParameterFacets> makeFacets(const std::string& name, ParameterFacets facets,
                                                             const Block& block) {
        using Internal = ParameterFacets::Internal;
        static const std::map<std::string, Internal> internalWords = {
            {"No", Internal::no}, {"Yes", Internal::yes}, {"Both", Internal::both}};
        static const std::set<std::string> types = {"String",       "String List", "Logical",  "Integer",
                                                    "Integer List", "Real",        "Real List"};
        // Makes a setter that writes to the given field by reference; the field belongs to the
        // local copy, which outlives the call of apply.
        const auto into = [](std::string& text) { return [&text](const std::string& value) { text = value; }; };
        facets.name = name;
        apply(block, {{"Description", into(facets.description)},
                      {"Parameter Type", into(facets.type)},
                      {"Category", into(facets.category)},
                      {"Default Value", into(facets.defaultValue)},
                      {"Quantity", into(facets.quantity)},
                      {"Event", into(facets.event)},
                      {"Refers To", into(facets.refersTo)},
                      {"Refers To Event", into(facets.refersToEvent)},
                      {"Allowed Values",
                       [&](const std::string& value) { facets.allowedValues = StringUtilities::splitValue(value); }},
                      {"Range", [&](const std::string& value) { facets.range = readRange(value, block); }},
                      {"Output Ordering Priority", [](const std::string&) {}},
                      {"Internal", [&](const std::string& value) {
                           const auto word = internalWords.find(value);
                           if (word == internalWords.end())
                               fail(block, UserMsg("'%1' is not No, Yes or Both.").arg(value));
                           facets.internal = word->second;
                       }}});
        // Tested after the settings, since the type may come from the starting facets instead of
        // the block.
        if (!types.contains(facets.type))
            fail(block, UserMsg("'%1' is not a parameter type.").arg(facets.type));
        return std::make_shared<ParameterFacets>(std::move(facets));
    }

    // The parameter names of a list, with "@Group" replaced by the group's.
    void collectParameters(const std::string& list, const Block& block, Names& names, int depth = 0) const {
        // A group that leads back to itself would recurse without end. The limit stops it, and
        // also stops groups nested more than ten deep.
        if (depth > 10)
            fail(block, UserMsg("A group of parameters contains itself."));
        for (const std::string& item : StringUtilities::splitValue(list)) {
            if (!item.starts_with('@')) {
                names.push_back(item);
                continue;
            }
            const auto group = tables_.groups.find(item.substr(1));
            if (group == tables_.groups.end())
                fail(block, UserMsg("There is no group '%1'.").arg(item.substr(1)));
            const auto members = group->second.settings.find("Parameters");
            // Passes the group's own block on, so that an error in its list is reported at the
            // line of the group.
            if (members != group->second.settings.end())
                collectParameters(members->second, group->second, names, depth + 1);
        }
    }

    // Keeps parameters and parameterIndex in step: the index of a name is its position in the
    // vector. A new name goes to the end, a known one is replaced in its place, so the order set
    // by a base type remains.
    static void addParameter(TypeDefinition& type, std::shared_ptr<const ParameterFacets> facets) {
        const auto [known, isNew] = type.parameterIndex.emplace(facets->name, static_cast<int>(type.parameters.size()));
        if (isNew)
            type.parameters.push_back(std::move(facets));
        else
            type.parameters[static_cast<std::size_t>(known->second)] = std::move(facets);
    }

    // Makes the type on first request and finds it in the table afterwards, so a base is made
    // before the types built on it, whatever the order of the files.
    const TypeDefinition& resolve(const std::string& name, const Block& block, int depth = 0) {
        if (const auto done = tables_.types.find(name); done != tables_.types.end())
            return *done->second;
        auto type = std::make_shared<TypeDefinition>();
        // These defaults hold for types without "Same As"; otherwise the copy of the base
        // overwrites them.
        type->className = "GenericZAQObject";
        type->events = {"top"};
        if (const auto base = block.settings.find("Same As"); base != block.settings.end()) {
            const auto found = tables_.objects.find(base->second);
            // Types that start from each other are never finished and so never found in the table;
            // the depth ends that recursion.
            if (found == tables_.objects.end() || depth > 10)
                fail(block, UserMsg("'%1' is no type to start from.").arg(base->second));
            *type = resolve(found->first, found->second, depth + 1);
        }
        // Set after the copy, which brought the name of the base along.
        type->name = name;

        // Gathered here and used after apply, so the result does not depend on the order in which
        // the settings are met. Taking "deletable" out must also work on categories that came from
        // the base.
        Names parameters, excluded;
        apply(block,
              {{"Same As", [](const std::string&) {}},
               {"Class", [&](const std::string& value) { type->className = value; }},
               {"Calc Function", [&](const std::string& value) { type->calcFunction = value; }},
               {"Categories", [&](const std::string& value) { type->categories = StringUtilities::splitValue(value); }},
               {"Not In Categories", [&](const std::string& value) { excluded = StringUtilities::splitValue(value); }},
               {"Parent Event", [&](const std::string& value) { type->parentEvent = value; }},
               {"Events", [&](const std::string& value) { type->events = StringUtilities::splitValue(value); }},
               {"Parameters", [&](const std::string& value) { collectParameters(value, block, parameters); }},
               {"Output Ordering Priority",
                [&](const std::string& value) { StringUtilities::toNumber(value, type->outputPriority); }}});
        std::erase_if(type->categories, [&](const std::string& category) {
            return std::find(excluded.begin(), excluded.end(), category) != excluded.end();
        });
        std::sort(type->categories.begin(), type->categories.end());

        // Adds to the parameters of the base. A name that the base has already is set back to the
        // common definition here.
        for (const std::string& parameter : parameters) {
            if (parameter == "*") {
                type->isOpen = true;
                continue;
            }
            const auto common = tables_.facets.find(parameter);
            // A parameter without a common definition is accepted if the type has a block of its
            // own for it; the loop below then adds it.
            if (common == tables_.facets.end() && !block.parameters.contains(parameter))
                fail(block, UserMsg("There is no parameter '%1'.").arg(parameter));
            if (common != tables_.facets.end())
                addParameter(*type, common->second);
        }
        for (const auto& [parameter, differences] : block.parameters) {
            const int known = type->indexOf(parameter);
            // Starts from the entry that the type has by now, from the list or from the base, and
            // from plain defaults if it has none. It is a copy, so the shared common definition
            // and the base type stay unchanged.
            const ParameterFacets base =
                known < 0 ? ParameterFacets() : *type->parameters[static_cast<std::size_t>(known)];
            addParameter(*type, makeFacets(parameter, base, differences));
        }
        return *(tables_.types[name] = std::move(type));
    }

    Tables& tables_;
};

TypeDefinitions& TypeDefinitions::instance() {
    static TypeDefinitions definitions;
    return definitions;
}

void TypeDefinitions::load(const std::vector<Source>& sources) {
    // Works on a copy: an exception from read or resolveAll leaves tables_ as it was. The copy
    // holds the earlier blocks too, so new sources can refer to them.
    Tables tables = tables_;
    TypeDefinitionReader reader(tables);
    for (const Source& source : sources)
        reader.read(source);
    // Waits until all sources are read, so that one may use what a later one defines.
    reader.resolveAll();
    tables_ = std::move(tables);
}

void TypeDefinitions::clear() {
    tables_ = Tables();
}

std::shared_ptr<const TypeDefinition> TypeDefinitions::find(const std::string& type) const {
    const auto found = tables_.types.find(type);
    return found == tables_.types.end() ? nullptr : found->second;
}

std::shared_ptr<const ParameterFacets> TypeDefinitions::findParameter(const std::string& name) const {
    const auto found = tables_.facets.find(name);
    return found == tables_.facets.end() ? nullptr : found->second;
}

Names TypeDefinitions::getTypes() const {
    Names names;
    // The map is ordered by name, which makes the result sorted without further work.
    for (const auto& [name, type] : tables_.types)
        names.push_back(name);
    return names;
}

Names TypeDefinitions::getTypesByCategory(const std::string& category) const {
    Names names;
    for (const auto& [name, type] : tables_.types)
        if (type->isA(category))
            names.push_back(name);
    return names;
}

} // namespace yol
