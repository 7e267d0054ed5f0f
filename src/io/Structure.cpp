#include "io/Structure.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

namespace solverfile {

namespace {

struct TypeName {
    std::string_view name;
    ElementType type;
    int binaryUnit; // bytes of one counted element in a block of records
    int textUnit;   // characters of one counted element in a line
};
constexpr TypeName typeNames[elementTypes] = {
    {"STRI:", ElementType::STRI, 80, 81}, {"CHAR:", ElementType::CHAR, 1, 2},  {"INTR:", ElementType::INTR, 4, 11},
    {"REAL:", ElementType::REAL, 4, 21},  {"DBLE:", ElementType::DBLE, 8, 21}, {"LOGL:", ElementType::LOGL, 1, 2},
};
constexpr size_t nameLength = 5;

const TypeName* findType(std::string_view text, size_t length) {
    const auto found = std::find_if(std::begin(typeNames), std::end(typeNames), [&](const TypeName& type) {
        return text.substr(0, length) == type.name.substr(0, length);
    });
    return found == std::end(typeNames) ? nullptr : found;
}

// Takes a count from the front of the text; 0 when there is none.
int32_t takeCount(std::string_view& text) {
    int32_t count = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), count);
    text.remove_prefix(result.ptr - text.data());
    return result.ec == std::errc() ? count : 0;
}

bool isValidCount(ElementType type, int64_t count) {
    return count > 0 && count <= (type == ElementType::STRI ? slotLength : INT_MAX);
}

int badCount(const ErrorCallback& callback, std::string_view text) {
    return report(callback, IO_PARSE_ERR, "parseStructure: bad count in \"%s\"", text);
}

int parsePlainType(const ErrorCallback& callback, std::string_view text, Structure& structure) {
    const TypeName* const type = findType(text, nameLength - 1);
    if (!type)
        return report(callback, IO_PARSE_ERR, "parseStructure: unrecognised type code \"%s\"", text);
    int32_t count = type->type == ElementType::STRI ? slotLength : 1;
    if (text.size() >= nameLength && text[nameLength - 1] == ':') {
        if (type->type != ElementType::STRI)
            return report(callback, IO_PARSE_ERR,
                          "parseStructure: count forbidden for non-string type \"%s\" outside structure", text);
        std::string_view rest = text.substr(nameLength);
        count = takeCount(rest);
        if (!isValidCount(type->type, count))
            return badCount(callback, text);
    }
    structure.items = {{type->type, count}};
    return IO_OK;
}

int parseItem(const ErrorCallback& callback, std::string_view text, Structure& structure) {
    const TypeName* const type = findType(text, nameLength);
    if (!type)
        return report(callback, IO_PARSE_ERR, "parseStructure: unrecognised type name or missing count: \"%s\"", text);
    std::string_view rest = text.substr(nameLength);
    int64_t count = takeCount(rest);
    if (type->type == ElementType::STRI && rest.starts_with(':')) {
        rest.remove_prefix(1);
        count *= takeCount(rest);
    }
    if (!isValidCount(type->type, count))
        return badCount(callback, text);
    if (structure.items.size() == IO_MAXENT)
        return report(callback, IO_MEMORY_ERR, "parseStructure: the entries of the datatype is more than IO_MAXENT\n");
    structure.items.push_back({type->type, static_cast<int32_t>(count)});
    return IO_OK;
}

} // namespace

int64_t Structure::perRecord(ElementType type) const {
    int64_t total = 0;
    for (const Item& item : items)
        if (item.type == type)
            total += type == ElementType::STRI ? 1 : item.count;
    return total;
}

int parseStructure(const ErrorCallback& callback, std::string_view text, Structure& structure) {
    structure.items.clear();
    if (!text.starts_with("STRC"))
        return parsePlainType(callback, text, structure);
    const size_t open = text.find('{');
    if (open == std::string_view::npos)
        return report(callback, IO_PARSE_ERR, "parseStructure: missing '{' in structure string\n");
    const size_t close = text.find('}', open);
    if (close == std::string_view::npos)
        return report(callback, IO_PARSE_ERR, "parseStructure: missing '}' in structure string\n");
    const std::string_view items = text.substr(open + 1, close - open - 1);
    for (size_t begin = items.find_first_not_of(' '); begin < items.size();) {
        const size_t end = std::min(items.find(' ', begin), items.size());
        if (const int code = parseItem(callback, items.substr(begin, end - begin), structure))
            return code;
        begin = items.find_first_not_of(' ', end);
    }
    if (structure.items.empty())
        return report(callback, IO_PARSE_ERR, "parseStructure: data type string is wrong\n");
    return IO_OK;
}

int64_t structure_sizes(const Structure& structure, Format format) {
    int64_t size = 0;
    for (const Structure::Item& item : structure.items) {
        const TypeName& type = typeNames[static_cast<int>(item.type)];
        size += int64_t{item.count} * (format.isText() ? type.textUnit : type.binaryUnit);
    }
    return size;
}

int check_memory(const ErrorCallback& callback, int64_t records, std::string_view type, IO_data& data) {
    if (type.empty())
        return report(callback, IO_PARSE_ERR, "check_memory: datatype string is null\n");
    Structure structure;
    if (const int code = parseStructure(callback, type, structure))
        return report(callback, code, "check_memory: parseStructure failed\n");
    int result = IO_OK;
    for (const TypeName& name : typeNames) {
        const int64_t perRecord = structure.perRecord(name.type);
        if (perRecord > 0 && records > INT_MAX / perRecord)
            return report(callback, IO_ALLOCATION_ERR, "check_memory: %I64d records of %s are too many for one request",
                          records, type);
        const auto needed = static_cast<int32_t>(perRecord * records);
        int32_t* const count = data.count(name.type);
        if (needed > 0 && (!count || !data.array(name.type) || *count < needed))
            result = IO_MEMORY_ERR;
        if (count)
            *count = needed;
    }
    return result;
}

namespace {

// Whether one structure can become the other. `differs`: it isn't the same already.
int compareStructures(const ErrorCallback& callback, std::string_view storedType, std::string_view wantedType,
                      const Structure& stored, const Structure& wanted, bool& differs) {
    if (stored.items.size() != wanted.items.size())
        return report(callback, IO_CONVERSION_ERR,
                      "convert_data: cannot convert from %s to %s: different total number of items", storedType,
                      wantedType);
    const auto isFloat = [](ElementType type) { return type == ElementType::REAL || type == ElementType::DBLE; };
    int result = IO_OK;
    for (size_t i = 0; i < stored.items.size(); ++i) {
        const Structure::Item from = stored.items[i];
        const Structure::Item to = wanted.items[i];
        if (from.type != to.type && !(isFloat(from.type) && isFloat(to.type)))
            result = report(callback, IO_CONVERSION_ERR,
                            "convert_data: cannot convert from %s to %s: incompatible types for item %d", storedType,
                            wantedType, i);
        else if (from.count != to.count)
            result = report(callback, IO_CONVERSION_ERR,
                            "convert_data: cannot convert from %s to %s: counts differ for item %d", storedType,
                            wantedType, i);
        differs |= from.type != to.type;
    }
    return result;
}

int checkSource(const ErrorCallback& callback, int64_t records, const Structure& stored, const IO_data& source) {
    constexpr const char* lowerNames[elementTypes] = {"string", "char", "intr", "real", "dble", "logl"};
    for (const TypeName& name : typeNames) {
        const int64_t perRecord = stored.perRecord(name.type);
        const int32_t* const count = source.count(name.type);
        if (perRecord > 0 && (!source.array(name.type) || !count || *count < records * perRecord))
            return report(callback, IO_MEMORY_ERR, "convert_data: not enough %s input data",
                          lowerNames[static_cast<int>(name.type)]);
    }
    return IO_OK;
}

void convertRecords(int64_t records, const Structure& stored, const Structure& wanted, const IO_data& source,
                    IO_data& destination) {
    int64_t readOf[elementTypes] = {}, writtenOf[elementTypes] = {}; // elements of each type so far
    for (int64_t record = 0; record < records; ++record)
        for (size_t i = 0; i < stored.items.size(); ++i) {
            const ElementType from = stored.items[i].type;
            const ElementType to = wanted.items[i].type;
            const int64_t count = from == ElementType::STRI ? 1 : stored.items[i].count;
            int64_t& read = readOf[static_cast<int>(from)];
            int64_t& written = writtenOf[static_cast<int>(to)];
            if (from == to)
                std::memcpy(destination.array(to) + written * elementSize(to),
                            source.array(from) + read * elementSize(from), count * elementSize(from));
            else if (from == ElementType::REAL)
                std::copy_n(source.realarray + read, count, destination.dblearray + written);
            else
                std::transform(source.dblearray + read, source.dblearray + read + count,
                               destination.realarray + written, [](double v) { return static_cast<float>(v); });
            read += count;
            written += count;
        }
}

} // namespace

int convert_data(const ErrorCallback& callback, int64_t records, std::string_view storedType,
                 std::string_view wantedType, bool* converts, const IO_data& source, IO_data& destination) {
    if (storedType.empty() || wantedType.empty())
        return report(callback, IO_PARSE_ERR, "convert_data: datatype string is null\n");
    Structure stored;
    Structure wanted;
    if (const int code = parseStructure(callback, storedType, stored))
        return report(callback, code, "convert_data: parse of original structure failed\n");
    if (const int code = parseStructure(callback, wantedType, wanted))
        return report(callback, code, "convert_data: parse of new structure failed\n");
    bool differs = false;
    const int result = compareStructures(callback, storedType, wantedType, stored, wanted, differs);
    if (converts)
        *converts = differs;
    if (result || !differs || records == 0)
        return result;
    if (const int code = check_memory(callback, records, wantedType, destination))
        return code;
    if (const int code = checkSource(callback, records, stored, source))
        return code;
    if (stored.isSingle()) { // one array: check_memory has proved that its length fits
        stored.items[0].count *= static_cast<int32_t>(records);
        records = 1;
    }
    convertRecords(records, stored, wanted, source, destination);
    return IO_OK;
}

void move_datapoints(IO_data& view, const Structure& structure, int64_t records) {
    for (const TypeName& name : typeNames)
        if (char* const array = view.array(name.type))
            view.setArray(name.type, array + records * structure.perRecord(name.type) * elementSize(name.type));
}

ElementPosition ii_strct_position(const Structure& structure, int64_t record, int64_t element) {
    int64_t before[elementTypes] = {};
    for (const Structure::Item& item : structure.items) {
        const int64_t count = item.type == ElementType::STRI ? 1 : item.count;
        const int64_t passed = before[static_cast<int>(item.type)];
        if (element < count)
            return {item.type, record * structure.perRecord(item.type) + passed + element};
        before[static_cast<int>(item.type)] += count;
        element -= count;
    }
    return {ElementType::CHAR, -1};
}

} // namespace solverfile
