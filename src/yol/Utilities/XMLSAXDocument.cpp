/*
 * Parses a file with expat in parts of limited size and keeps a stack of the open elements. Reader
 * drives the parser and collects texts; its begin function decides which tree element belongs to a
 * tag. TreeBuilder creates that element, while TextRetriever finds it in an existing tree by
 * walking the file and the tree in step. Text is stored when its element ends, and an exception
 * from a handler is kept until expat has returned.
 */
#include "yol/Utilities/XMLSAXDocument.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <expat.h>

#include <cerrno>
#include <cstdio>

namespace yol {

namespace {

// Limits how deep the recursion over a finished tree can go, as in XMLElement::flag and in the
// destructor.
constexpr size_t deepestNesting = 1000;
// The file is read in parts of 1048576 bytes, so the buffer doesn't grow with the size of the
// file.
constexpr int partSize = 1 << 20;

// Walks through a file in one pass; derived classes build or fill the tree. Exceptions must not pass through the C code
// of the parser, so they wait until it has returned.
class Reader {
  public:
    // An object is good for one read, because open_ and failure_ aren't reset.
    virtual ~Reader() = default;
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    void read(const std::string& path) {
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(openStream(path, O_RDONLY), std::fclose);
        if (!file)
            throw file::error(fileMessage(path, errno));
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
        parser_ = parser.get();
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(parser_, onBegin, onEnd);
        XML_SetCharacterDataHandler(parser_, onText);
        for (bool last = false; !last;) {
            void* part = XML_GetBuffer(parser_, partSize);
            if (!part)
                throw std::bad_alloc();
            const size_t got = std::fread(part, 1, partSize, file.get());
            if (std::ferror(file.get()))
                throw file::error(fileMessage(path, errno));
            // The end shows as a read of 0 bytes: a file of 1500000 bytes comes as 1048576, 451424
            // and 0. The empty last part tells expat that the document is complete, and it then
            // reports elements that are still open.
            last = got == 0;
            const XML_Status status = XML_ParseBuffer(parser_, int(got), last);
            // Must come before the status check: stopping the parser also yields an error status,
            // whose message would hide the real cause.
            if (failure_)
                std::rethrow_exception(failure_);
            if (status != XML_STATUS_OK)
                throw data::error(UserMsg("The file '%1' is no valid XML: %2 in line %3.")
                                      .arg(path)
                                      .arg(XML_ErrorString(XML_GetErrorCode(parser_)))
                                      .arg(XML_GetCurrentLineNumber(parser_)));
        }
    }

  protected:
    Reader() = default;
    virtual XMLElement& begin(const char* tag, const char** attributes) = 0; // the element that begins
    virtual bool wantsText(const XMLElement&) const = 0;

    // The elements that are open, the root first.
    struct Open {
        XMLElement* element;
        bool wantsText;
        size_t childCount = 0;
        std::string text;
    };
    // The element pointers stay valid although children live in vectors. A parent gets its next
    // child after the previous one has ended and left the stack, so a reallocation moves closed
    // elements and no open one.
    std::vector<Open> open_;

  private:
    static UserMsg fileMessage(const std::string& path, int error) {
        return UserMsg("Cannot read the file '%1': %2.").arg(path).arg(describeFileError(error));
    }

    template <class Action>
    void guard(Action action) {
        // Expat may still call handlers after XML_StopParser. They must do nothing then, since a
        // failed begin has put no entry on the stack.
        if (failure_)
            return;
        try {
            action();
        } catch (...) {
            failure_ = std::current_exception();
            XML_StopParser(parser_, XML_FALSE);
        }
    }

    static void onBegin(void* data, const char* tag, const char** attributes) {
        auto& self = *static_cast<Reader*>(data);
        self.guard([&] {
            if (self.open_.size() >= deepestNesting)
                throw data::error(UserMsg("The elements of the XML file are nested too deeply."));
            // begin runs before the push, so that open_.back() is still the parent there.
            XMLElement& element = self.begin(tag, attributes);
            self.open_.push_back({&element, self.wantsText(element), 0, {}});
        });
    }

    static void onText(void* data, const char* text, int length) {
        auto& self = *static_cast<Reader*>(data);
        self.guard([&] {
            // Expat may deliver one text in several pieces, hence the append. Pieces on both sides
            // of a child are joined too: "a", a child and "c" give "ac".
            if (self.open_.back().wantsText)
                self.open_.back().text.append(text, size_t(length));
        });
    }

    static void onEnd(void* data, const char*) {
        auto& self = *static_cast<Reader*>(data);
        self.guard([&] {
            Open ended = std::move(self.open_.back());
            self.open_.pop_back();
            if (!ended.wantsText)
                return;
            // Blanks between child elements are layout.
            if (ended.element->getNumberOfChildren() > 0 && StringUtilities::trimmed(ended.text).empty())
                ended.text.clear();
            ended.element->setElementData(std::move(ended.text));
        });
    }

    XML_Parser parser_ = nullptr;
    std::exception_ptr failure_;
};

class TreeBuilder : public Reader {
  public:
    explicit TreeBuilder(bool withText) : withText_(withText) {}
    std::unique_ptr<XMLElement> root;

  private:
    XMLElement& begin(const char* tag, const char** attributes) override {
        XMLElement element(tag);
        // Expat passes names and values in turn, with a null pointer after the last pair.
        for (; *attributes; attributes += 2)
            element.addAttribute(attributes[0], attributes[1]);
        if (!open_.empty())
            return open_.back().element->addChild(std::move(element));
        root = std::make_unique<XMLElement>(std::move(element));
        return *root;
    }
    bool wantsText(const XMLElement&) const override { return withText_; }

    bool withText_;
};

// Fills in texts without building elements. The nth child in the file is taken for the nth child
// in the tree, so the children must not have been added to or reordered since the tree was built.
class TextRetriever : public Reader {
  public:
    explicit TextRetriever(XMLElement& root) : root_(root) {}

  private:
    XMLElement& begin(const char* tag, const char**) override {
        XMLElement* element = &root_;
        if (!open_.empty()) {
            Open& parent = open_.back();
            // Counts unflagged children too, because the index must keep pace with the file.
            const size_t index = parent.childCount++;
            if (index >= size_t(parent.element->getNumberOfChildren()))
                throwChanged();
            element = &parent.element->childrenBegin()[long(index)];
        }
        if (element->tag() != tag)
            throwChanged();
        return *element;
    }
    // The text of other elements is dropped as it arrives, which keeps memory use to the chosen
    // texts.
    bool wantsText(const XMLElement& element) const override { return element.isFlagged() && !element.hasData(); }

    [[noreturn]] static void throwChanged(const CodePlace& place = CodePlace::current()) {
        throw data::error(UserMsg("The XML file has changed since it was loaded. Load it again."), place);
    }

    XMLElement& root_;
};

} // namespace

std::unique_ptr<XMLElement> XMLSAXDocument::buildFileData(bool withText) const {
    TreeBuilder builder(withText);
    builder.read(path_);
    // A member isn't moved implicitly on return, and a unique_ptr cannot be copied.
    return std::move(builder.root);
}

void XMLSAXDocument::retrieveData(XMLElement& root) const {
    // When this throws midway, the texts stored so far remain in the tree. The flags remain as
    // well, and a further call skips elements that have their text.
    TextRetriever(root).read(path_);
}

} // namespace yol
