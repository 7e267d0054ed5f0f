/*
 * Reads unit texts into terms and finds the factor and offset between two of them. parse splits a
 * text into words with exponents, and each word keeps the units it may mean. convert puts the
 * terms of both texts into one list, source first, and lets ReadingSearch try combinations of
 * meanings for one that gives both sides equal dimensions. If several do, settleAmbiguousTerms may
 * narrow the words for a second search. dimensions does not search and takes the first meaning of
 * each word. Errors in a text come back as status values.
 */
#include "yol/Units/core/UnitText.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace unitcore {

namespace {

// Digits are not among them, so "m2" is one unknown word, while "m^2" and "m+2" are square metres.
constexpr std::string_view separators = " *./()^+-";
constexpr size_t maximumTerms = 24; // of both texts of a conversion together
constexpr size_t maximumCandidates = 5;
// Bounds the recursion of parseNested, and so the stack that a text full of brackets can use.
constexpr int maximumNesting = 100;
// A text of many ambiguous words has more readings than anybody could mean.
constexpr int maximumReadings = 1'000'000;

using Sums = std::array<double, maximumBaseUnits>;

// The standard library's character tests depend on the locale and are undefined for negative char
// values; these are not.
bool isSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
bool isDigit(char c) {
    return c >= '0' && c <= '9';
}
bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool isBlank(std::string_view text) {
    return std::all_of(text.begin(), text.end(), isSpace);
}

// Collects bare units before prefixed ones, so that front() is the plainest meaning. An empty list
// means an unknown word.
std::vector<Candidate> findCandidates(const UnitTable& table, std::string_view name) {
    std::vector<Candidate> candidates;
    const auto add = [&](std::string_view unitName, double prefixFactor) {
        for (int unit : table.find(unitName))
            if (candidates.size() < maximumCandidates && (prefixFactor == 1 || table.takesPrefix(unit, prefixFactor)))
                candidates.push_back({unit, prefixFactor});
    };
    add(name, 1);
    // A base unit ends the search: "kg" would else be found again as kilo and gram, a second
    // reading with the same factor.
    if (!candidates.empty() && table.unit(candidates.front().unit).isBase)
        return candidates;
    for (const Prefix& prefix : table.prefixes())
        for (std::string_view start : {std::string_view(prefix.name), std::string_view(prefix.symbol)})
            if (name.size() > start.size() && name.starts_with(start))
                add(name.substr(start.size()), prefix.factor);
    return candidates;
}

// 0, or minus the position of a bad character within the word.
int identifyTerm(const UnitTable& table, std::string_view word, Term& term) {
    // Numbers are no terms, so "1/s" is refused at its first character.
    if (isDigit(word.front()))
        return -1;
    const bool isKnown = !table.find(word).empty(); // also "%"
    for (size_t i = 0; i < word.size(); ++i) {
        if (isSpace(word[i]))
            continue;
        if (!isKnown && !isLetter(word[i]) && !isDigit(word[i]))
            return -static_cast<int>(i + 1);
        term.name += word[i];
    }
    // Finding no candidates is no error yet; allKnown reports it later, with a status other than
    // that of a bad character.
    term.candidates = findCandidates(table, term.name);
    return 0;
}

// Reads "^2", "^-1", "-1" or "+2" behind a term or group; 1 when there is none.
float readExponent(std::string_view text, size_t& position) {
    if (position < text.size() && text[position] == '^')
        ++position;
    const size_t digits = position + (position < text.size() && (text[position] == '+' || text[position] == '-'));
    // A hyphen without a number stays unread: in "N-m" the caller takes it as a joint.
    if (digits >= text.size() || !(isDigit(text[digits]) || text[digits] == '.'))
        return 1;
    float exponent = 1;
    const char* const last = text.data() + text.size();
    // from_chars accepts no plus sign, so it starts behind the sign; the fixed format keeps a
    // following "e" out of the number.
    const char* const end = std::from_chars(text.data() + digits, last, exponent, std::chars_format::fixed).ptr;
    const bool isNegative = text[position] == '-';
    position = static_cast<size_t>(end - text.data());
    return isNegative ? -exponent : exponent;
}

// A bracket that is never closed reaches to the end of the text.
size_t closingBracket(std::string_view text, size_t open) {
    int depth = 0;
    for (size_t i = open; i < text.size(); ++i) {
        depth += (text[i] == '(') - (text[i] == ')');
        if (depth == 0)
            return i;
    }
    return text.size();
}

int parseNested(const UnitTable& table, std::string_view text, size_t room, std::vector<Term>& terms, int nesting) {
    // Is -1 behind a slash, and only for the next term or group: "J/kg K" is J kg^-1 K. A hyphen
    // that joins two units carries it on.
    float sign = 1;
    size_t position = 0;
    while (position < text.size() && terms.size() < room) {
        const char c = text[position];
        const size_t firstTerm = terms.size();
        if (c == '(') {
            if (nesting == maximumNesting)
                return -static_cast<int>(position + 1);
            const size_t close = closingBracket(text, position);
            const std::string_view inside = text.substr(position + 1, close - position - 1);
            if (const int error = parseNested(table, inside, room, terms, nesting + 1))
                return error;
            position = std::min(close + 1, text.size());
        } else if (separators.find(c) == std::string_view::npos) {
            const size_t end = std::min(text.find_first_of(separators, position), text.size());
            const std::string_view word = text.substr(position, end - position);
            position = end;
            if (isBlank(word))
                continue;
            Term term;
            if (const int error = identifyTerm(table, word, term))
                return error;
            terms.push_back(std::move(term));
        } else if (c == '.' || c == '+' || c == '-') {
            // Products are written with a blank, a star or a hyphen; "N.m" is refused at its
            // second character.
            return -static_cast<int>(position + 1);
        } else {
            if (c == '/')
                sign = -1;
            ++position;
            continue;
        }
        const float exponent = sign * readExponent(text, position);
        // Covers all that was added since firstTerm: "(m s)^-2" gives both terms -2, and inner
        // exponents are multiplied.
        for (size_t i = firstTerm; i < terms.size(); ++i)
            terms[i].exponent *= exponent;
        const char next = position + 1 < text.size() && text[position] == '-' ? text[position + 1] : ' ';
        if (isLetter(next) || next == '(')
            ++position; // "W/m^2-K" is W/(m^2 K)
        else
            sign = 1;
    }
    return 0;
}

void addExponents(const Unit& unit, double exponent, Sums& sums) {
    for (int i = 0; i < maximumBaseUnits; ++i)
        sums[i] += exponent * unit.exponents[i];
}

// The exponent covers the prefix too: "mm^2" is (1 * 0.001)^2 = 1e-6 square metres.
double factorOf(const UnitTable& table, const Term& term, const Candidate& candidate) {
    return std::pow(table.unit(candidate.unit).factor * candidate.prefixFactor, term.exponent);
}

// A second term or another exponent removes the offset. With no terms the pointers are not read.
double offsetOf(const UnitTable& table, const Term* terms, const Candidate* chosen, size_t count) {
    return count == 1 && terms->exponent == 1 ? table.unit(chosen->unit).offset : 0;
}

// Tries every reading of the source terms (the first `sourceCount`) and destination terms for equal dimensions.
class ReadingSearch {
  public:
    // Keeps references, so table, terms and rules must outlive it. The counters are not reset: one
    // object serves one run.
    ReadingSearch(const UnitTable& table, const std::vector<Term>& terms, size_t sourceCount,
                  const ConversionRules& rules)
        : table_(table), terms_(terms), sourceCount_(sourceCount), rules_(rules), chosen_(terms.size()) {}

    Conversion run() {
        visit(0, Sums{});
        if (found_ == 0 && tried_ < maximumReadings)
            return {status::dimensionsDiffer};
        // At the limit, combinations not yet tried might also fit, so even a single find counts as
        // ambiguous.
        if (found_ != 1 || tried_ >= maximumReadings)
            return {status::ambiguous};
        return result_;
    }

  private:
    // Goes depth first: each level fixes the meaning of one term and hands the summed exponents to
    // the next.
    void visit(size_t term, const Sums& sums) {
        if (term == terms_.size()) {
            ++tried_;
            if (isBalanced(sums))
                take();
            return;
        }
        // Destination exponents count negative, so equal dimensions add up to 0.
        const double exponent = term < sourceCount_ ? terms_[term].exponent : -terms_[term].exponent;
        for (const Candidate& candidate : terms_[term].candidates) {
            if (found_ > 1 || tried_ >= maximumReadings)
                return;
            Sums next = sums;
            addExponents(table_.unit(candidate.unit), exponent, next);
            chosen_[term] = candidate;
            visit(term + 1, next);
        }
    }

    bool isBalanced(const Sums& sums) const {
        for (int i = 0; i < table_.baseUnitCount(); ++i) {
            // The positions of radian and steradian, 5 and 6.
            const bool isAngle = i == baseUnitOfDimension[4] || i == baseUnitOfDimension[8];
            if (std::abs(sums[i]) > rules_.tolerance && !(rules_.ignoreAngles && isAngle))
                return false;
        }
        return true;
    }

    void take() {
        double source = 1, destination = 1;
        for (size_t i = 0; i < terms_.size(); ++i)
            (i < sourceCount_ ? source : destination) *= factorOf(table_, terms_[i], chosen_[i]);
        const double sourceOffset = offsetOf(table_, terms_.data(), chosen_.data(), sourceCount_);
        const double destinationOffset =
            offsetOf(table_, terms_.data() + sourceCount_, chosen_.data() + sourceCount_, terms_.size() - sourceCount_);
        // Both sides pass through base units: (f1 * value + o1 - o2) / f2. From "F" to "C" the
        // factor is 5/9 and the offset 255.3722 - 273.15 = -17.7778, so 212 becomes 100.
        const Conversion reading{status::converted, source / destination,
                                 (sourceOffset - destinationOffset) / destination};
        // If the rules allow it, a second reading that converts alike does not make the text
        // ambiguous.
        if (found_ == 1 && rules_.acceptEqualReadings && reading.offset == result_.offset &&
            std::abs(reading.factor - result_.factor) <= 1e-9 * std::abs(result_.factor))
            return;
        ++found_;
        result_ = reading;
    }

    const UnitTable& table_;
    const std::vector<Term>& terms_;
    const size_t sourceCount_;
    const ConversionRules& rules_;
    std::vector<Candidate> chosen_;
    int found_ = 0;
    int tried_ = 0;
    // The last reading taken; it is the answer only while found_ is 1.
    Conversion result_;
};

// Judges by the first meanings, so each term needs a candidate.
bool isDimensionless(const UnitTable& table, const Term* begin, const Term* end) {
    Sums sums{};
    for (const Term* term = begin; term != end; ++term)
        addExponents(table.unit(term->candidates.front().unit), term->exponent, sums);
    // Absolute values, since the 1 and -1 of "m/s" would cancel.
    double total = 0;
    for (double sum : sums)
        total += std::abs(sum);
    return total < 0.001;
}

// Settles on the first meaning of words that cannot matter: all, where both texts are plain numbers, else those that
// stand on both sides. False when there is nothing to settle.
bool settleAmbiguousTerms(const UnitTable& table, std::vector<Term>& terms, size_t sourceCount) {
    const Term* source = terms.data();
    const Term* destination = source + sourceCount;
    bool changed = false;
    if (isDimensionless(table, source, destination) && isDimensionless(table, destination, source + terms.size())) {
        for (Term& term : terms) {
            changed |= term.candidates.size() > 1;
            term.candidates.resize(1);
        }
        return changed;
    }
    for (size_t i = 0; i < sourceCount; ++i) {
        const size_t candidateCount = terms[i].candidates.size();
        bool paired = false;
        for (size_t j = sourceCount; candidateCount > 1 && j < terms.size(); ++j) {
            // "C/s" to "C/min" fits with C as centigrade and as coulomb, both times with the
            // factor 60. Name, exponent and number of candidates agree, so the two C cancel with
            // either meaning and the first is kept.
            if (terms[j].candidates.size() != candidateCount || terms[j].name != terms[i].name ||
                terms[j].exponent != terms[i].exponent)
                continue;
            terms[j].candidates.resize(1);
            terms[i].exponent = terms[j].exponent = 1;
            paired = true;
        }
        if (paired)
            terms[i].candidates.resize(1);
        changed |= paired;
    }
    return changed;
}

bool allKnown(const Term* begin, const Term* end) {
    return std::none_of(begin, end, [](const Term& term) { return term.candidates.empty(); });
}

} // namespace

// Adds to the terms already there; `room` limits all of them together.
int parse(const UnitTable& table, std::string_view text, size_t room, std::vector<Term>& terms) {
    return parseNested(table, text, room, terms, 0);
}

Conversion convert(const UnitTable& table, std::string_view from, std::string_view to, const ConversionRules& rules) {
    // A plain number becomes terms that cancel, so a blank text to "%" gives 1 / 0.01 = 100.
    if (isBlank(from))
        from = "m/m";
    if (isBlank(to))
        to = "m/m";
    // Equal texts are not read at all, so "C" to "C" needs no choice between its meanings.
    if (from == to)
        return {status::converted, 1, 0};

    std::vector<Term> terms;
    // Errors are negative, so -3 gives badSourceCharacter - 3.
    if (const int error = parse(table, from, maximumTerms, terms))
        return {status::badSourceCharacter + error};
    const size_t sourceCount = terms.size();
    if (const int error = parse(table, to, maximumTerms, terms))
        return {status::badDestinationCharacter + error};
    if (terms.empty())
        return {status::noUnits};
    // Taken only now, since the second parse may have moved the vector's storage.
    const Term* first = terms.data();
    if (!allKnown(first, first + sourceCount))
        return {status::unknownSourceUnit};
    if (!allKnown(first + sourceCount, first + terms.size()))
        return {status::unknownDestinationUnit};

    const Conversion result = ReadingSearch(table, terms, sourceCount, rules).run();
    if (result.status == status::ambiguous && settleAmbiguousTerms(table, terms, sourceCount)) {
        // The terms have changed, so a new search is needed. Unless it converts, the first answer,
        // ambiguous, stands.
        const Conversion settled = ReadingSearch(table, terms, sourceCount, rules).run();
        if (settled.status == status::converted)
            return settled;
    }
    return result;
}

// By first meanings "C" is a temperature and "A" a current. After an error the exponents are all
// 0.
int dimensions(const UnitTable& table, std::string_view text, std::array<float, dimensionCount>& exponents) {
    exponents.fill(0);
    if (isBlank(text))
        return status::converted;
    std::vector<Term> terms;
    if (const int error = parse(table, text, maximumTerms, terms))
        return status::badSourceCharacter + error;
    if (terms.empty())
        return status::noUnits;
    if (!allKnown(terms.data(), terms.data() + terms.size()))
        return status::unknownSourceUnit;
    Sums sums{};
    for (const Term& term : terms)
        addExponents(table.unit(term.candidates.front().unit), term.exponent, sums);
    // Reorders from table positions to dimensions: for "Pa" the sums 1, -1 and -2 at positions 1,
    // 4 and 7 become the first three exponents.
    for (int i = 0; i < dimensionCount; ++i)
        exponents[i] = static_cast<float>(sums[baseUnitOfDimension[i]]);
    return status::converted;
}

} // namespace unitcore
