/*
 * Reads particle tracks from an XML file in stages. The constructor builds a tree of the file's
 * elements and indexes the variables; values are brought into that tree later, by flagging
 * elements and passing over the file again. Before such a pass the stamp taken at construction is
 * compared with the file's present one. Variables are read as one flat list over all sections, and
 * tracks are lists of indices into it, kept for each set of injections. Users of the same
 * unchanged file share one object.
 */
#include "Corvane/src/tracks/DrelinTrackFile.h"

#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/EncodingUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/XMLSAXDocument.h"

#include <charconv>

namespace yol {

namespace {

constexpr const char* wideIdentifiersSwitch = "TROVPOST_READ_64BIT_DRELIN_PARTICLE_IDS";

data::error failure(const UserMsg& text, const CodePlace& place = CodePlace::current()) {
    return data::error(text, place);
}

template <class T>
bool toValue(std::string_view text, T& value) {
    text = StringUtilities::trimmed(text);
    if constexpr (std::is_floating_point_v<T>)
        return StringUtilities::toNumber(text, value);
    else {
        // A sign is taken off first and applied in unsigned arithmetic: "-5" becomes 0 - 5, which
        // wraps and is -5 again as int64_t. 18446744073709551615 becomes -1 and so keeps its bits.
        // Empty text, trailing characters such as in "12x", and numbers beyond 64 bits return
        // false.
        uint64_t whole = 0; // identifiers use all 64 bits
        const bool isNegative = text.starts_with('-');
        if (isNegative)
            text.remove_prefix(1);
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), whole);
        value = static_cast<T>(isNegative ? 0 - whole : whole);
        return error == std::errc() && end == text.data() + text.size();
    }
}

// Whole numbers come in 4 or 8 bytes each: the count tells which.
template <class T>
bool decode(const std::string& text, const std::string& format, size_t count, std::vector<T>& values) {
    if (format == "Base64/LE") {
        if constexpr (std::is_floating_point_v<T>)
            return EncodingUtilities::DecodeBase64ToFloatVector(text, values);
        else {
            std::vector<int> small;
            std::vector<std::size_t> large;
            // With count 3, 12 bytes decode to three small numbers and are taken. 24 bytes would
            // give six, so they are decoded again as three large ones. The large branch doesn't
            // compare its count; read() does that for every format.
            if (EncodingUtilities::DecodeBase64ToIntVector(text, small) && small.size() == count)
                values.assign(small.begin(), small.end());
            else if (EncodingUtilities::DecodeBase64ToSizeTVector(text, large))
                values.assign(large.begin(), large.end());
            return !values.empty() || count == 0;
        }
    }
    // Values without a format are read as plain text.
    if (!format.empty() && format != "ASCII")
        return false;
    constexpr std::string_view blanks = " \t\r\n";
    const std::string_view all = text;
    for (size_t begin = all.find_first_not_of(blanks); begin != std::string_view::npos;) {
        const size_t end = std::min(all.find_first_of(blanks, begin), all.size());
        T value{};
        if (!toValue(all.substr(begin, end - begin), value))
            return false;
        values.push_back(value);
        begin = all.find_first_not_of(blanks, end);
    }
    return true;
}

XMLElement anyData(const std::string& item) {
    return {"Data", {{"item", item}}};
}

const XMLElement::Path itemsPath = {"ParticleTracks", "Items"}, tracksPath = {"ParticleTracks", "Tracks"};

} // namespace

// The stamp is made from path_, so path_ must be declared before stamp_. It is taken before the
// file is parsed, so a change during parsing shows up as a difference later.
DrelinTrackFile::DrelinTrackFile(std::string path) : path_(std::move(path)), stamp_(path_) {
    if (!YOLFile::isRegularFile(path_))
        throw data::invalid(UserMsg("File '%1' does not exist.").arg(path_));
    root_ = XMLSAXDocument(path_).buildFileData(false);
    const XMLElement* items = root_->getElement(itemsPath);
    // Later methods dereference both elements without a check, relying on this one.
    if (!items || !root_->getElement(tracksPath))
        throw failure(UserMsg("'%1' holds no particle tracks.").arg(path_));
    for (auto item = items->childrenBegin(); item != items->childrenEnd(); ++item) {
        int number = 0;
        if (!StringUtilities::toNumber(item->attributeVal("id"), number))
            throw failure(UserMsg("Cannot convert variable ID."));
        names_.push_back(item->attributeVal("name"));
        items_.emplace(names_.back(), std::to_string(number)); // of two equal names the first counts
    }
}

// Also serves as the check that a variable exists: once it returns, items_.at() finds the name,
// because the constructor entered every child of Items.
const XMLElement& DrelinTrackFile::findItem(const std::string& variable) const {
    const XMLElement* item = root_->getElement(itemsPath)->getChild({"Item", {{"name", variable}}});
    if (!item)
        throw failure(UserMsg("Could not find DRELIN Particle Track variable: '%1'").arg(variable));
    return *item;
}

std::string DrelinTrackFile::getVariableUnits(const std::string& variable) const {
    return findItem(variable).attributeVal("units");
}

std::vector<DrelinTrackFile::Injection> DrelinTrackFile::getInjections() const {
    const XMLElement& item = findItem("Injection");
    if (item.attributeVal("type") != "OPTION")
        throw failure(UserMsg("Variable '%1' is not an 'OPTION' type variable.").arg("Injection"));
    std::vector<Injection> injections;
    // An id that isn't a number becomes 0 here, without an error.
    for (auto option = item.childrenBegin(); option != item.childrenEnd(); ++option)
        injections.push_back({option->attributeVal("name"), std::atoi(option->attributeVal("id").c_str()),
                              drelinVariableDisplayName(option->attributeVal("data"), true)});
    return injections;
}

// All variables are flagged before the file is read, so that several of them need one pass. Those
// already in the tree need none.
void DrelinTrackFile::fetch(const std::vector<std::string>& variables) {
    bool isMissing = false;
    for (const std::string& variable : variables) {
        findItem(variable);
        XMLElement::Path path = tracksPath;
        path.push_back("Section");
        path.push_back(anyData(items_.at(variable)));
        isMissing |= root_->flagForRetrieval(path);
    }
    retrieve(isMissing);
}

// What was flagged. Values of another file would be laid on the points of this one.
void DrelinTrackFile::retrieve(bool isMissing) {
    // The stamp matters only when something must be read; values already in the tree can still be
    // used after the file has changed.
    const bool hasChanged = isMissing && stamp_ != FileStamp(path_);
    if (isMissing && !hasChanged)
        XMLSAXDocument(path_).retrieveData(*root_);
    // Flags are cleared before the throw too, or the next request would ask for these elements
    // again.
    root_->clearRetrievalFlags();
    if (hasChanged)
        throw failure(UserMsg("'%1' has changed since its tracks were read.").arg(path_));
}

// Sections are joined in the order of the file, so index i means the same point in each variable
// whose sections have the same lengths. getTracks() depends on this.
template <class T>
std::vector<T> DrelinTrackFile::read(const std::string& variable) {
    fetch({variable});
    // A constant section needs this limit most, as its few characters are expanded to the stated
    // length: without it, a small file could demand billions of values.
    const uint64_t mostPoints = YOLFile::getSize(path_); // each one takes a byte for its position, at least
    std::vector<T> values;
    const XMLElement& tracks = *root_->getElement(tracksPath);
    for (auto section = tracks.childrenBegin(); section != tracks.childrenEnd(); ++section) {
        const XMLElement* data = section->getChild(anyData(items_.at(variable)));
        int length = 0;
        if (!StringUtilities::toNumber(section->attributeVal("length"), length) || length < 0 || !data ||
            static_cast<uint64_t>(length) > mostPoints)
            throw failure(
                UserMsg("Could not read section data size for section: '%1'").arg(section->attributeVal("id")));
        std::vector<T> part;
        // The single value is plain text, whatever the data format. Length 4 and "2.5" give four
        // times 2.5.
        if (StringUtilities::isTrue(data->attributeVal("constant"))) {
            T value{};
            if (!toValue(data->elementData(), value))
                throw failure(UserMsg("Could not read constant file data!"));
            part.assign(static_cast<size_t>(length), value);
        } else if (!decode(data->elementData(), data->attributeVal("dataFormat"), static_cast<size_t>(length), part) ||
                   part.size() != static_cast<size_t>(length))
            throw failure(UserMsg("The values of '%1' in section '%2' of '%3' are damaged.")
                              .arg(variable)
                              .arg(section->attributeVal("id"))
                              .arg(path_));
        values.insert(values.end(), part.begin(), part.end());
    }
    return values;
}

std::vector<float> DrelinTrackFile::readFloats(const std::string& variable) {
    return read<float>(variable);
}
std::vector<int64_t> DrelinTrackFile::readIntegers(const std::string& variable) {
    return read<int64_t>(variable);
}

// Sections tell their ranges; only those with one value for all points must be read.
std::pair<float, float> DrelinTrackFile::getVariableRange(const std::string& variable) {
    findItem(variable);
    XMLElement constant = anyData(items_.at(variable));
    // The added attribute narrows the request to constant sections, which leaves the large arrays
    // of the others unread.
    constant.addAttribute("constant", "true");
    retrieve(root_->flagForRetrieval({"ParticleTracks", "Tracks", "Section", constant}));

    std::pair<float, float> range(UNDEFINED, UNDEFINED);
    const XMLElement& tracks = *root_->getElement(tracksPath);
    for (auto section = tracks.childrenBegin(); section != tracks.childrenEnd(); ++section) {
        const XMLElement* data = section->getChild(anyData(items_.at(variable)));
        if (!data)
            continue;
        const bool isConstant = StringUtilities::isTrue(data->attributeVal("constant"));
        float min = 0, max = 0;
        // Minimum and maximum are judged separately, and text that is no number is passed over. A
        // constant 3 beside a section from 1 to 5 gives 1 and 5; without any readable limit both
        // stay UNDEFINED.
        if (toValue(isConstant ? data->elementData() : data->attributeVal("minimum"), min))
            range.first = range.first == UNDEFINED ? min : std::min(range.first, min);
        if (toValue(isConstant ? data->elementData() : data->attributeVal("maximum"), max))
            range.second = range.second == UNDEFINED ? max : std::max(range.second, max);
    }
    return range;
}

// A mask, not a number of bits. The narrow one keeps the lower 32: 4294967301, which is 2^32 + 5,
// becomes 5.
uint64_t DrelinTrackFile::getIdentifierBits() {
    return BoolFromEnvironment(wideIdentifiersSwitch) ? UINT64_MAX : UINT32_MAX;
}

const DrelinTrackFile::Tracks& DrelinTrackFile::getTracks(const std::set<int>& injections) {
    const auto known = tracks_.find(injections);
    if (known != tracks_.end())
        return known->second;
    // Both variables are flagged together, so the two reads that follow find their values in the
    // tree.
    fetch({"Particle ID", "Injection"});
    const std::vector<int64_t> particles = readIntegers("Particle ID"), injectionOf = readIntegers("Injection");
    if (particles.size() != injectionOf.size())
        throw failure(UserMsg("'%1' has another number of injections than of particles.").arg(path_));
    const uint64_t bits = getIdentifierBits();
    Tracks tracks;
    bool isMixed = false;
    for (size_t i = 0; i < particles.size(); ++i)
        if (injections.contains(static_cast<int>(injectionOf[i]))) {
            // Points are collected in ascending order of their index. The full identifier is
            // compared with that of the track's first point, so 5 and 4294967301 in one track set
            // isMixed. With the 64-bit mask this can't happen.
            std::vector<int>& points = tracks[static_cast<uint64_t>(particles[i]) & bits];
            points.push_back(static_cast<int>(i));
            isMixed |= particles[i] != particles[static_cast<size_t>(points.front())];
        }
    if (isMixed)
        warn(UserMsg("'%1' has particles whose identifiers differ only beyond 32 bits. They are shown as one, unless "
                     "the environment variable %2 is set to 1.")
                 .arg(path_)
                 .arg(wideIdentifiersSwitch));
    // Later calls with the same set return this entry, without another warning and without looking
    // at the switch again.
    return tracks_.emplace(injections, std::move(tracks)).first->second;
}

// The map holds weak pointers, so a file is released with its last user. When the stamp differs, a
// new object takes the entry, while holders of the former one keep it. If the constructor throws,
// the entry stays as it was and the next call tries again.
std::shared_ptr<DrelinTrackFile> DrelinTrackFile::open(const std::string& path) {
    static std::map<std::string, std::weak_ptr<DrelinTrackFile>> files;
    const std::string fullPath = YOLFile::getFilePath(path);
    std::shared_ptr<DrelinTrackFile> file = files[fullPath].lock();
    if (!file || file->stamp_ != FileStamp(fullPath))
        files[fullPath] = file = std::make_shared<DrelinTrackFile>(fullPath);
    return file;
}

} // namespace yol
