#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

namespace {

// Parents before their children, and each object's children right behind it.
bool comesBefore(const std::string& a, const std::string& b) {
    const auto rank = [](char c) { return c == '/' ? 0 : static_cast<int>(static_cast<unsigned char>(c)) + 1; };
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [&](char x, char y) { return rank(x) < rank(y); });
}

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
        const auto shared =
            std::mismatch(open_.begin(), open_.end(), wanted.begin(), wanted.end()).first - open_.begin();
        close(static_cast<std::size_t>(shared));
        for (std::size_t i = open_.size(); i < wanted.size(); ++i) {
            line(std::string(wanted[i]) + (wanted[i].find(':') == std::string_view::npos ? ":" : ""));
            open_.push_back(wanted[i]);
        }
    }
    void close(std::size_t depth) {
        while (open_.size() > depth) {
            open_.pop_back();
            line("END");
        }
    }
    void line(const std::string& content) {
        const std::string whole =
            std::string(open_.size() * static_cast<std::size_t>(format_.indent), ' ') + makeZAQValue(content);
        const bool wraps = format_.wrap > 0 && whole.size() > static_cast<std::size_t>(format_.wrap);
        text_ += wraps ? StringUtilities::splitStringToSize(whole, 0, format_.wrap) : whole;
        text_ += '\n';
    }

  private:
    std::string& text_;
    const StringMapMapToZAQ::Format& format_;
    std::vector<std::string_view> open_;
};

} // namespace

void StringMapMapToZAQ::convert(const ObjectMap& objects, std::string& text, const Format& format) {
    std::vector<const ObjectMap::value_type*> ordered;
    ordered.reserve(objects.size());
    for (const auto& object : objects)
        ordered.push_back(&object);
    std::sort(ordered.begin(), ordered.end(), [](auto* a, auto* b) { return comesBefore(a->first, b->first); });

    Writer writer(text, format);
    for (const auto* object : ordered) {
        writer.goTo(object->first);
        for (const auto& [name, value] : object->second)
            writer.line(name + " = " + value);
    }
    writer.close(0);
}

} // namespace yol
