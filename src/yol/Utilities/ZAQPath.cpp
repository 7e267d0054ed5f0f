/*
 * Keeps a path as one normalised string in which a slash begins each component, so counting
 * slashes gives the size. Text from outside is split, trimmed and rebuilt through push_back, which
 * settles the singleton form. The private readers return views into the string, which hold until
 * it changes; the public getters copy them.
 */
#include "yol/Utilities/ZAQPath.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

std::string_view typeOf(std::string_view component) {
    return component.substr(0, component.find(':'));
}

// Without a colon the whole component is the name, so a singleton gives the same text here as in
// typeOf.
std::string_view nameOf(std::string_view component) {
    const size_t colon = component.find(':');
    return colon == std::string_view::npos ? component : component.substr(colon + 1);
}

} // namespace

void ZAQPath::append(std::string_view path) {
    path_.reserve(path_.size() + path.size() + 1);
    while (!path.empty()) {
        const size_t slash = path.find('/');
        const std::string_view component = StringUtilities::trimmed(path.substr(0, slash));
        // Empty components vanish: "CASE:a//DOMAIN:b/" becomes /CASE:a/DOMAIN:b.
        if (!component.empty())
            push_back(typeOf(component), nameOf(component));
        path.remove_prefix(slash == std::string_view::npos ? path.size() : slash + 1);
    }
}

void ZAQPath::push_back(std::string_view type, std::string_view name) {
    type = StringUtilities::trimmed(type);
    name = StringUtilities::trimmed(name);
    path_ += '/';
    path_ += type;
    // A name equal to the type is dropped, so CASE:CASE is stored as /CASE. This also lets a
    // singleton pass through typeOf and nameOf and come out unchanged.
    if (!name.empty() && name != type) {
        path_ += ':';
        path_ += name;
    }
}

std::string_view ZAQPath::parent() const {
    return path_.empty() ? std::string_view() : std::string_view(path_).substr(0, path_.rfind('/'));
}

std::string_view ZAQPath::last() const {
    return path_.empty() ? std::string_view() : std::string_view(path_).substr(path_.rfind('/') + 1);
}

std::string_view ZAQPath::component(int index) const {
    if (index < 0)
        return {};
    std::string_view rest = path_;
    for (; !rest.empty(); --index) {
        // The rest begins with a slash, so the search starts behind it. In /CASE:a/DOMAIN:b, index
        // 1 first cuts off 7 characters and then returns DOMAIN:b from what remains.
        const size_t end = std::min(rest.find('/', 1), rest.size());
        if (index == 0)
            return rest.substr(1, end - 1);
        rest.remove_prefix(end);
    }
    return {};
}

bool ZAQPath::isSingleton() const {
    return !path_.empty() && last().find(':') == std::string_view::npos;
}
int ZAQPath::size() const {
    return int(std::count(path_.begin(), path_.end(), '/'));
}

std::string ZAQPath::getTitle() const {
    // Looks from the end for a component with a name of its own. If there are just singletons, the
    // last type serves as title.
    for (int i = size(); i-- > 0;)
        if (component(i).find(':') != std::string_view::npos)
            return getName(i);
    return getLastName();
}

ZAQPath ZAQPath::getParentObject() const {
    ZAQPath result;
    // The parent of a normalised path is normalised, so it needs no parsing.
    result.path_ = parent();
    return result;
}

std::string ZAQPath::getType(int index) const {
    return std::string(typeOf(component(index)));
}
std::string ZAQPath::getName(int index) const {
    return std::string(nameOf(component(index)));
}
std::string ZAQPath::getComponent(int index) const {
    return std::string(component(index));
}
std::string ZAQPath::getLastType() const {
    return std::string(typeOf(last()));
}
std::string ZAQPath::getLastName() const {
    return std::string(nameOf(last()));
}

void ZAQPath::setType(std::string_view type) {
    if (path_.empty())
        return;
    // Copies, because the argument may point into path_, which the next steps overwrite.
    const std::string newType(type);
    // The name of a singleton is its old type. Passing that on would turn /CAMERA into /NEW:CAMERA
    // instead of /NEW.
    const std::string name = isSingleton() ? "" : getLastName();
    pop_back();
    push_back(newType, name);
}

void ZAQPath::setName(std::string_view name) {
    // For the root this passes -1, which the range check turns away.
    setName(size() - 1, name);
}

void ZAQPath::setName(int index, std::string_view name) {
    if (index < 0 || index >= size())
        return;
    // Built apart, since the views from component point into path_ until the loop is done. An
    // empty name makes the component a singleton.
    ZAQPath result;
    for (int i = 0; i < size(); ++i)
        result.push_back(typeOf(component(i)), i == index ? name : nameOf(component(i)));
    *this = std::move(result);
}

bool ZAQPath::isParent(const ZAQPath& object, const ZAQPath& ancestor) {
    const std::string& above = ancestor.path_;
    // The slash keeps /CASE:ab from counting as a child of /CASE:a. The root is above every other
    // path, and no object is above itself.
    return object.path_.size() > above.size() && object.path_.starts_with(above) && object.path_[above.size()] == '/';
}

void ZAQPath::makeZAQPathAndEnd(std::string& open, std::string& close, int indent) const {
    open.clear();
    close.clear();
    for (int i = 0; i < size(); ++i) {
        const std::string blanks(size_t(std::max(0, indent) + 2 * i), ' ');
        const std::string text = StringUtilities::replaceSubstring(getComponent(i), "#", "\\#"); // no comment
        // A singleton gets a colon at its end, so /VIEW:Cut/CAMERA opens with the lines VIEW:Cut
        // and CAMERA: in turn.
        open += blanks + text + (text.find(':') == std::string::npos ? ":\n" : "\n");
        // Put in front, so that the innermost level closes first.
        close = blanks + "END\n" + close;
    }
}

bool ZAQPath::operator<(const ZAQPath& other) const {
    // The slash ranks lowest. By plain character codes a blank comes before it, and "/CASE:a 1"
    // would land between /CASE:a and /CASE:a/DOMAIN:b. Adding 1 keeps a zero character from
    // sharing its rank.
    const auto rank = [](char c) { return c == '/' ? 0 : static_cast<unsigned char>(c) + 1; };
    return std::lexicographical_compare(path_.begin(), path_.end(), other.path_.begin(), other.path_.end(),
                                        [&](char a, char b) { return rank(a) < rank(b); });
}

} // namespace yol
