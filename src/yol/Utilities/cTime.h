#pragma once

#include <ctime>
#include <iosfwd>
#include <string>

namespace yol {

// A moment as text in local time, by default like "Sat Dec 26 05:07:06 2026".
class cTime {
  public:
    cTime() : cTime(std::time(nullptr)) {}
    explicit cTime(std::time_t time) : time_(time) {}

    void forceASCII(bool on) { ascii_ = on; } // English names of days and months
    void format(const std::string& strftimeDirectives) { format_ = strftimeDirectives; }
    std::string output() const;

  private:
    std::time_t time_;
    bool ascii_ = false;
    std::string format_ = "%a %b %d %H:%M:%S %Y";
};
std::ostream& operator<<(std::ostream&, const cTime&);

} // namespace yol
