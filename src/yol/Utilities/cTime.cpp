#include "yol/Utilities/cTime.h"

#include <locale.h>

#include <ostream>

namespace yol {

std::string cTime::output() const {
    std::tm local{};
    localtime_r(&time_, &local);
    static const locale_t english = newlocale(LC_ALL_MASK, "C", nullptr);
    // A blank at the end tells an empty result from a buffer that is too small.
    const std::string format = format_ + " ";
    for (std::string text(128, '\0'); text.size() < 1 << 20; text.resize(text.size() * 2)) {
        const size_t length = ascii_ ? strftime_l(text.data(), text.size(), format.c_str(), &local, english)
                                     : std::strftime(text.data(), text.size(), format.c_str(), &local);
        if (length > 0)
            return text.substr(0, length - 1);
    }
    return {};
}

std::ostream& operator<<(std::ostream& stream, const cTime& time) {
    return stream << time.output();
}

} // namespace yol
