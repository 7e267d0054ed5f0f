/*
 * Turns named values into one text and back. The constructor and split cut texts with takeItem,
 * which passes over protected separators. Names are held plain and get their backslashes in
 * getText, while values are held as they travel, so getText appends them unchanged and get and
 * getList undo the protection. Long lists of numbers are written and read in blocks by
 * parallelFor.
 */
#include "yol/ChartChannel/ChartMessage.h"

#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <charconv>
#include <cmath>

namespace yol {

namespace {

constexpr double noValue = 3.4e38; // the largest float, with however few digits it was written

std::string unescaped(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 1 < text.size())
            ++i;
        result += text[i];
    }
    return result;
}

// Takes what stands before the first unprotected separator off the text, and the separator.
std::string_view takeItem(std::string_view& text, char separator) {
    // Looks at the run of backslashes right before the separator: after one, as in a\$b, the $ is
    // part of the item; after two, as in a\\$b, they stand for one backslash and the $ separates.
    // If nothing else precedes them, npos + 1 gives 0, the start of the text.
    const auto isProtected = [text](size_t at) { // by an odd number of backslashes
        return at > 0 && (at - (text.find_last_not_of('\\', at - 1) + 1)) % 2 == 1;
    };
    size_t end = text.find(separator);
    while (end != std::string_view::npos && isProtected(end))
        end = text.find(separator, end + 1);
    // Without a separator the rest is the item. One at the end adds no empty item, as callers stop
    // at an empty text: a;b; gives a and b.
    end = std::min(end, text.size());
    const std::string_view item = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return StringUtilities::trimmed(item);
}

// Lines may have millions of points: their texts are written and read in blocks, side by side.
constexpr size_t numbersInBlock = 1 << 15, charactersInBlock = 1 << 19;

template <class List>
List joined(const std::vector<List>& blocks) {
    size_t size = 0;
    for (const List& block : blocks)
        size += block.size();
    List all;
    all.reserve(size);
    for (const List& block : blocks)
        all.insert(all.end(), block.begin(), block.end());
    return all;
}

char* writeNumber(char* begin, char* end, float number) {
    return std::to_chars(begin, end, number).ptr;
}

// 0.1 for what was the float 0.1.
char* writeNumber(char* begin, char* end, double number) {
    // The float 0.1 is 0.10000000149011612 as a double. It survives the way through float, so the
    // short digits of the float are enough; other doubles get their own.
    const auto single = static_cast<float>(number);
    return single == number ? writeNumber(begin, end, single) : std::to_chars(begin, end, number).ptr;
}

// Each range of blocks goes into the string of its first block, so no two ranges share one, and
// the other strings stay empty. The separator precedes every number but the very first, so that
// the strings only need joining.
template <class Number>
std::string listOf(std::span<const Number> numbers) {
    std::vector<std::string> blocks(numbers.size() / numbersInBlock + 1);
    parallelFor(blocks.size(), 1, [&](size_t first, size_t last) {
        char digits[32];
        for (size_t i = first * numbersInBlock; i < std::min(last * numbersInBlock, numbers.size()); ++i)
            blocks[first]
                .append(i > 0 ? "; " : "")
                .append(digits, writeNumber(digits, digits + sizeof digits, numbers[i]));
    });
    return joined(blocks);
}

void readNumbers(std::string_view list, char separator, std::vector<double>& numbers) {
    while (!list.empty()) {
        double number = 0;
        // What is no number still takes its place as NaN, so that later ones don't move up.
        const bool isValue = StringUtilities::toNumber(takeItem(list, separator), number) && std::abs(number) < noValue;
        numbers.push_back(isValue ? number : NAN);
    }
}

} // namespace

ChartMessage::ChartMessage(std::string_view text, char separator) : separator_(separator) {
    while (!text.empty()) {
        std::string_view entry = takeItem(text, separator);
        // Only the first unprotected "=" counts: a = b = c sets a to "b = c". An entry without one
        // gets an empty value.
        const std::string name = unescaped(takeItem(entry, '='));
        entries_[name] = StringUtilities::trimmed(entry);
    }
}

std::string ChartMessage::getText() const {
    size_t size = 0;
    // Room for a name with a backslash before each character, the " = " and a separator.
    for (const auto& [name, value] : entries_)
        size += 2 * name.size() + value.size() + 4;
    std::string text;
    text.reserve(size);
    for (const auto& [name, value] : entries_) {
        if (!text.empty())
            text += separator_;
        text.append(escaped(name, std::string{separator_, '='})).append(" = ").append(value);
    }
    return text;
}

std::string ChartMessage::escaped(std::string_view text, std::string_view special) {
    std::string result;
    for (const char c : text) {
        if (c == '\\' || special.find(c) != std::string_view::npos)
            result += '\\';
        result += c;
    }
    return result;
}

std::vector<std::string> ChartMessage::split(std::string_view list, char separator) {
    std::vector<std::string> items;
    while (!list.empty())
        items.push_back(unescaped(takeItem(list, separator)));
    return items;
}

// An "=" in the value needs no backslash, as the name ends at the first one.
void ChartMessage::set(const std::string& name, std::string_view value) {
    entries_[name] = escaped(value, {&separator_, 1});
}

void ChartMessage::setList(const std::string& name, const std::vector<std::string>& items) {
    std::vector<std::string> safe;
    // One backslash serves for both the entry and the item, and split takes it off once: with $ as
    // separator, a;b$ is held as a\;b\$.
    for (const std::string& item : items)
        safe.push_back(escaped(item, std::string{separator_, ';'}));
    entries_[name] = StringUtilities::vectorToString(safe, ';');
}

void ChartMessage::setNumbers(const std::string& name, std::span<const float> numbers) {
    entries_[name] = listOf(numbers);
}

void ChartMessage::setNumbers(const std::string& name, std::span<const double> numbers) {
    entries_[name] = listOf(numbers);
}

// The view points into entries_ and holds only until that entry is changed.
std::string_view ChartMessage::find(const std::string& name) const {
    const auto entry = entries_.find(name);
    return entry == entries_.end() ? std::string_view() : entry->second;
}

std::string ChartMessage::get(const std::string& name) const {
    return unescaped(find(name));
}

bool ChartMessage::isOn(const std::string& name) const {
    return StringUtilities::isTrue(find(name));
}

double ChartMessage::getNumber(const std::string& name) const {
    double number = 0;
    return StringUtilities::toNumber(find(name), number) && std::isfinite(number) ? number : 0;
}

std::vector<std::string> ChartMessage::getList(const std::string& name) const {
    return split(find(name), ';');
}

std::vector<double> ChartMessage::getNumbers(const std::string& name) const {
    std::string_view list = find(name);
    // The comma separates only where no semicolon occurs: 1, 2 are two items, while 1,5; 2 has the
    // items "1,5" and "2".
    const char separator = list.find(';') == std::string_view::npos ? ',' : ';';
    std::vector<std::string_view> texts;
    // Cuts behind the first separator from charactersInBlock on, so that no number is torn. The
    // separator stays at the end of its block, where it adds no item.
    for (; !list.empty(); list.remove_prefix(texts.back().size()))
        texts.push_back(list.substr(0, std::min(list.find(separator, charactersInBlock), list.size()) + 1));
    std::vector<std::vector<double>> blocks(texts.size());
    parallelFor(texts.size(), 1, [&](size_t first, size_t last) {
        for (size_t i = first; i < last; ++i)
            readNumbers(texts[i], separator, blocks[i]);
    });
    return joined(blocks);
}

} // namespace yol
