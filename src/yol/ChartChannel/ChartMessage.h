#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// Named values as one UTF-8 text: how the engine describes a chart to whoever draws it.
//
//     Chart Line Names = Inlet Line 1;Outlet Line 1$Chart Title = Cost in \$$Inlet Line 1 Line X Data = 0; 0.5; 1
//
// Entries stand in the order of their names, with the separator between them; lists have ";" between their items. A
// backslash protects a character that would otherwise end a name, an entry or an item, and itself.
class ChartMessage {
  public:
    static constexpr char chartData = '$', printParameters = ','; // separators

    explicit ChartMessage(char separator = chartData) : separator_(separator) {}
    explicit ChartMessage(std::string_view text, char separator = chartData); // of two equal names the later counts
    std::string getText() const;

    // The two halves of that protection, for other texts of the channel.
    static std::string escaped(std::string_view text, std::string_view special);
    static std::vector<std::string> split(std::string_view list, char separator); // items are trimmed and plain

    void set(const std::string& name, std::string_view value);
    void setList(const std::string& name, const std::vector<std::string>& items);
    // With the digits that read back as the same number.
    void setNumbers(const std::string& name, std::span<const float> numbers);
    void setNumbers(const std::string& name, std::span<const double> numbers);

    // What is missing or unreadable is empty, false or 0.
    bool has(const std::string& name) const { return entries_.contains(name); }
    std::string get(const std::string& name) const;
    bool isOn(const std::string& name) const;
    double getNumber(const std::string& name) const;
    std::vector<std::string> getList(const std::string& name) const;
    // Items may have "," between them too. NaN stands for a float without a value, and for what is no number.
    std::vector<double> getNumbers(const std::string& name) const;

  private:
    std::string_view find(const std::string& name) const;

    char separator_;
    std::map<std::string, std::string> entries_; // values as they travel
};

} // namespace yol
