/*
 * Cuts lines of fixed-width columns into values by a Fortran edit list. The constructor has
 * EditList unfold repeats and groups into a flat list of fields, once; splitDataLine then walks
 * that list along each line. Caps on numbers, groups, depth and fields bound the work for a
 * damaged format.
 */
#include "yol/DataInterface/VorynDataFormat.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cctype>

namespace yol {

namespace {

constexpr size_t mostFields = 1000; // lines are far shorter
constexpr int deepestGroup = 20;

// Reads a Fortran edit list such as 3i8,6e16.9,2(1x,a4) and calls field(width, skip) for each field.
class EditList {
  public:
    explicit EditList(const std::string& text) : text_(text) {}

    template <class F>
    void expand(F field, int depth = 0) {
        if (++groups_ > mostFields) // a damaged line may repeat groups within groups for ever
            return;
        while (at_ < text_.size() && text_[at_] != ')') {
            const size_t count = number(1);
            // The end of the text counts as a closing bracket, so an unclosed group ends as well.
            const char letter = at_ < text_.size() ? char(std::tolower(static_cast<unsigned char>(text_[at_]))) : ')';
            if (letter != ')')
                ++at_;
            if (letter == '(') {
                const size_t begin = at_;
                // A group repeated 0 times is still read once, to get past its contents.
                for (size_t i = 0; i < std::max<size_t>(count, 1) && depth < deepestGroup; ++i) {
                    // Each repeat reads the same text again; the last one leaves at_ on the
                    // closing bracket, which is then stepped over.
                    at_ = begin;
                    expand(field, depth + 1);
                }
                ++at_;
            } else if (letter == 'x') {
                // Here the count is the width: 3x is one skipped field of 3 columns, while 3i8 is
                // three fields of 8.
                field(count, true);
            } else if (std::string_view("iefgad").find(letter) != std::string_view::npos) {
                const size_t width = number(1);
                for (size_t i = 0; i < count; ++i)
                    if (!field(width, false))
                        return;
                // In 6e16.9 the 9 doesn't change the column width, so it is read and dropped.
                if (at_ < text_.size() && text_[at_] == '.') {
                    ++at_;
                    number(0);
                }
            }
        }
    }

  private:
    size_t number(size_t ifMissing) {
        if (at_ >= text_.size() || !std::isdigit(static_cast<unsigned char>(text_[at_])))
            return ifMissing;
        size_t value = 0;
        // Capped at each digit, so a long row of digits can't overflow.
        for (; at_ < text_.size() && std::isdigit(static_cast<unsigned char>(text_[at_])); ++at_)
            value = std::min<size_t>(value * 10 + size_t(text_[at_] - '0'), mostFields);
        return value;
    }

    // Only a reference: the text must outlive this object.
    const std::string& text_;
    size_t at_ = 0;
    size_t groups_ = 0; // that were read
};

} // namespace

VorynDataFormat::VorynDataFormat(const std::string& formatLine) {
    const size_t open = formatLine.find('(');
    const std::string list = open == std::string::npos ? formatLine : formatLine.substr(open + 1);
    EditList(list).expand([&](size_t width, bool skip) {
        if (fields_.size() < mostFields)
            fields_.push_back({width, skip});
        return fields_.size() < mostFields;
    });
}

void VorynDataFormat::splitDataLine(std::string_view line, std::vector<std::string_view>& values) const {
    values.clear();
    size_t at = 0;
    for (const Field& field : fields_) {
        if (at >= line.size())
            break;
        // With 2i3 the line "  1 22" gives "1" and "22". A blank field between others stays as an
        // empty value, to keep later ones in place. The views point into the caller's line.
        if (!field.skip)
            values.push_back(StringUtilities::trimmed(line.substr(at, field.width)));
        at += field.width;
    }
    // Blanks behind the last value are no values.
    while (!values.empty() && values.back().empty())
        values.pop_back();
}

} // namespace yol
