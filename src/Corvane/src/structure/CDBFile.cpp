// The structural solver's text archive: element types, then blocks of nodes and of elements.
#include "Corvane/src/structure/ModelBuilder.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/VorynDataFormat.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <fstream>

namespace yol {

namespace {

// Reads one archive in a single pass and fills the builder's model from it. The header must come
// first, since its element types decide whether the file is read as a body, which uses all nodes,
// or as a surface patch. Nodes go to the builder as they are read, but elements are first gathered
// by type, because only after the last block is it known which surface types have any. The methods
// share the current line and its number, and read on from wherever the one before stopped.
class CDBReader {
  public:
    explicit CDBReader(ModelBuilder& builder) : builder_(builder), stream_(openInput(builder.getFile())) {
        if (!stream_)
            builder_.refuse(UserMsg("The file cannot be opened."));
        // The number of lines is only estimated from the file size: 11000 bytes count as 101
        // lines. The 1 added keeps the total above zero for a tiny file.
        progress_.add("Lines", 1, static_cast<int>(YOLFile::getSize(builder.getFile()) / usualLineLength + 1));
        progress_.start("Lines");
    }

    void read() {
        readHeader();
        readNodes();
        const bool prefersBody = Preferences::instance()->getBoolValue("FSI Read 3D Data First");
        // The preference matters only if the file declares both kinds. With other types alone it
        // is a body in any case, with surface types alone always a patch.
        const bool isBody = !otherTypes_.empty() && (prefersBody || surfaceTypes_.empty());
        readFurtherBlocks(!isBody);
        // Given once, after the last block, so that a file with many short lines leads to a single
        // warning.
        if (firstShortLine_ > 0)
            builder_.warn(UserMsg("Coordinates that are left out count as 0, first in line %1.").arg(firstShortLine_));
        const ElementType& type = isBody ? otherTypes_.front() : choosePatch();
        builder_.model.elementType = type.name;
        if (isBody)
            builder_.useAllNodes();
        else
            takePatch(type);
        if (builder_.model.vertices.empty())
            builder_.refuse(
                UserMsg("No EBLOCK data exists for element type %1 and number %2.").arg(type.name).arg(type.number));
    }

  private:
    static constexpr size_t usualLineLength = 110;
    struct ElementType {
        int number;
        std::string name;
        std::vector<ModelBuilder::Element> elements{};
    };

    bool tryNextLine() {
        ++lineNumber_;
        progress_.increment();
        return static_cast<bool>(std::getline(stream_, line_));
    }
    // For places where the file must go on. The loops in readNodes and readElements end only at
    // their closing line, so refuse mustn't return here, or they would run on at the end of the
    // file.
    const std::string& nextLine() {
        if (!tryNextLine())
            builder_.refuse(UserMsg("Unexpected end of file."));
        return line_;
    }
    void requireFields(size_t count, size_t needed) const {
        if (count < needed)
            builder_.refuse(UserMsg("Line %1 is incomplete.").arg(lineNumber_));
    }

    // True for the line before a block of nodes.
    bool takeCommand() {
        const std::string line = StringUtilities::toUpperCase(StringUtilities::simplifyWhitespace(line_));
        const std::vector<std::string> fields = StringUtilities::stringToVector(line, ',');
        const auto number = [&](size_t field) { return ModelBuilder::toInteger(fields[field]); };
        if (!fields.empty() && fields[0] == "ET") {
            requireFields(fields.size(), 3);
            (isSurfaceElementType(fields[2]) ? surfaceTypes_ : otherTypes_).push_back({number(1), fields[2]});
        } else if (!fields.empty() && fields[0] == "KEYOPT") {
            requireFields(fields.size(), 4);
            keyOptions_.insert({{number(1), number(2)}, fields[3]});
        }
        return line.starts_with("NBLOCK");
    }

    void readHeader() {
        // Also ends with the file. If types were declared but no nodes follow, the first nextLine
        // in readNodes refuses the file.
        while (tryNextLine() && !takeCommand()) {
        }
        if (surfaceTypes_.empty() && otherTypes_.empty())
            builder_.refuse(
                UserMsg("VORYN CDB Mesh File does not define any valid element types. File cannot be loaded."));
    }

    void readNodes() {
        const VorynDataFormat format(nextLine());
        while (!StringUtilities::trimmed(nextLine()).starts_with("N,")) {
            format.splitDataLine(line_, fields_);
            requireFields(fields_.size(), 1);
            // Line numbers start at 1, so 0 can stand for no short line so far.
            if (fields_.size() < 6 && firstShortLine_ == 0)
                firstShortLine_ = lineNumber_;
            // Fills up with empty fields, so that the three coordinates can be read below. A line
            // with 5 fields has its first two coordinates and lacks the third.
            fields_.resize(6);
            builder_.addNode(ModelBuilder::toInteger(fields_[0]), fields_[3], fields_[4], fields_[5]);
        }
        const std::vector<std::string> end = StringUtilities::stringToVector(line_, ',');
        requireFields(end.size(), 4);
        // The closing line "N,R5.3,LOC,-1" splits into four fields, the last of which is the -1
        // expected here.
        if (end[3] != "-1")
            builder_.refuse(
                UserMsg("Invalid termination of NBLOCK command. Expecting -1 in N command, Received: %1").arg(end[3]));
    }

    // A model may have one for each of its parts.
    void readFurtherBlocks(bool needsElements) {
        bool hasElements = false;
        // Here the end of the file is the regular way out. Types and key options that stand
        // between the blocks are still taken in.
        while (tryNextLine())
            if (!line_.starts_with("EBLOCK")) {
                if (takeCommand())
                    readNodes();
            } else if (needsElements) {
                readElements();
                hasElements = true;
            } else {
                // Elements of a body are passed over, as it takes all nodes anyway. The lines
                // still have to be consumed up to the -1, or they would be taken for commands.
                while (tryNextLine() && StringUtilities::trimmed(line_) != "-1") {
                }
            }
        if (needsElements && !hasElements)
            builder_.refuse(UserMsg("Unexpected end of file."));
    }

    void readElements() {
        const VorynDataFormat format(nextLine());
        while (StringUtilities::trimmed(nextLine()) != "-1") {
            format.splitDataLine(line_, fields_);
            // Eleven fields precede the nodes, so 14 is the least that holds three corners.
            if (fields_.size() < 14) // the rest of a larger element, or no face
                continue;
            const auto type =
                std::ranges::find(surfaceTypes_, ModelBuilder::toInteger(fields_[1]), &ElementType::number);
            if (type == surfaceTypes_.end())
                continue;
            ModelBuilder::Element& element = type->elements.emplace_back();
            element.number = ModelBuilder::toInteger(fields_[10]);
            addFourNodes(element, 11, true);
            // Corners are in fields 11 to 14 and mid-side nodes in 15 to 18, hence at least 19
            // fields for the full set.
            if (builder_.usesMidSideNodes() && fields_.size() >= 19)
                addFourNodes(element, 15, false);
        }
    }

    // Stops at the first 0 or at the end of the line, so a line of 14 fields yields three corners.
    void addFourNodes(ModelBuilder::Element& element, size_t firstField, bool areCorners) const {
        for (size_t field = firstField; field < std::min(firstField + 4, fields_.size()); ++field) {
            const int node = ModelBuilder::toInteger(fields_[field]);
            if (node == 0)
                return;
            element.addNode(node, areCorners);
        }
    }

    const ElementType& choosePatch() {
        // Only now, with all blocks read, do empty types show. Dropping them makes the front the
        // first declared type that has elements.
        std::erase_if(surfaceTypes_, [](const ElementType& type) { return type.elements.empty(); });
        if (surfaceTypes_.empty())
            builder_.refuse(UserMsg("VORYN CDB Mesh File does not define any valid surfaces. File cannot be loaded."));
        // Kept for as long as the program runs, so that loading the same file again doesn't repeat
        // the warning.
        static std::set<std::string> warnedFiles;
        if (surfaceTypes_.size() > 1 && warnedFiles.insert(builder_.getFile()).second)
            builder_.warn(UserMsg("More than one patch with valid element types are defined in this file.\nOnly the "
                                  "first valid patch will be used (Type No.: %1  Element Type: %2).")
                              .arg(surfaceTypes_.front().number)
                              .arg(surfaceTypes_.front().name));
        return surfaceTypes_.front();
    }

    void takePatch(const ElementType& type) {
        for (const ModelBuilder::Element& element : type.elements)
            builder_.addElement(element);
        // The option's number depends on the type: with "KEYOPT,3,8,1" and type 3 being 152, the
        // result is "1". An option that the file doesn't set gives an empty string.
        builder_.model.keyOption = keyOptions_[{type.number, type.name == "152" ? 8 : 11}];
    }

    ModelBuilder& builder_;
    std::ifstream stream_;
    ProgressTracker progress_{UserMsg("Load Data"), false};
    std::string line_;
    size_t lineNumber_ = 0, firstShortLine_ = 0;
    // Reading the next line overwrites the text these point to, so they have to be used before
    // that.
    std::vector<std::string_view> fields_;                  // of line_
    // The order counts, as the front one is chosen from either list.
    std::vector<ElementType> surfaceTypes_, otherTypes_;    // as declared
    std::map<std::pair<int, int>, std::string> keyOptions_; // by type and option
};

} // namespace

void readCDBFile(ModelBuilder& builder) {
    CDBReader(builder).read();
}

} // namespace yol
