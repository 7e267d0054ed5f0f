/*
 * Turns a flat map of paths into nested text. convert sorts the paths and hands them to a Writer,
 * which remembers the open levels and moves from one object to the next by closing and opening
 * only where the paths differ. Parameters go in at the level reached, and close(0) ends whatever
 * is still open.
 */
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

namespace {

// Empty components are skipped: "/A:x//B:y/" gives A:x and B:y. The results are views into path.
std::vector<std::string_view> components(std::string_view path) {
    std::vector<std::string_view> all;
    while (!path.empty()) {
        path.remove_prefix(path.front() == '/' ? 1 : 0);
        const std::size_t end = std::min(path.find('/'), path.size());
        if (end > 0)
            all.push_back(path.substr(0, end));
        path.remove_prefix(end);
    }
    return all;
}

class Writer {
  public:
    Writer(std::string& text, const StringMapMapToZAQ::Format& format) : text_(text), format_(format) {}

    // Closes what the path does not share with the last one, and opens the rest.
    void goTo(std::string_view path) {
        const auto wanted = components(path);
        // With A, B, C open and A, D wanted, shared is 1: two END lines are written, then D is
        // opened.
        const auto shared =
            std::mismatch(open_.begin(), open_.end(), wanted.begin(), wanted.end()).first - open_.begin();
        close(static_cast<std::size_t>(shared));
        for (std::size_t i = open_.size(); i < wanted.size(); ++i) {
            // Without a colon the line would not read back as an object. It is written before the
            // push, so that it is not indented like its own contents.
            line(std::string(wanted[i]) + (wanted[i].find(':') == std::string_view::npos ? ":" : ""));
            open_.push_back(wanted[i]);
        }
    }
    void close(std::size_t depth) {
        while (open_.size() > depth) {
            // Popped first, so END lines up with the heading.
            open_.pop_back();
            line("END");
        }
    }
    void line(const std::string& content) {
        appendZAQLine(text_, open_.size() * static_cast<std::size_t>(format_.indent), content, format_.wrap);
    }

  private:
    std::string& text_;
    const StringMapMapToZAQ::Format& format_;
    std::vector<std::string_view> open_;
};

} // namespace

void StringMapMapToZAQ::convert(const ObjectMap& objects, std::string& text, const Format& format) {
    // Parents before their children, and each object's children right behind it.
    std::vector<std::pair<ZAQPath, const ParamMap*>> ordered;
    ordered.reserve(objects.size());
    for (const auto& [path, parameters] : objects)
        ordered.emplace_back(path, &parameters);
    // In plain text order "/A:x y" would fall between "/A:x" and "/A:x/B:z", as a blank sorts
    // before '/', and A:x would be opened twice.
    std::sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) { return a.first < b.first; });

    Writer writer(text, format);
    for (const auto& [path, parameters] : ordered) {
        writer.goTo(path.getFullPath());
        for (const auto& [name, value] : *parameters)
            writer.line(name + " = " + value);
    }
    writer.close(0);
}

} // namespace yol
