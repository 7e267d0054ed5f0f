#pragma once

#include <string>

namespace yol {

// Tells for which domain an expression is being evaluated, so that names which each case defines for itself are looked
// up in the right one. Scopes nest; outside of all, the domain is empty.
class ExpressionScope {
  public:
    explicit ExpressionScope(const std::string& domain);
    ~ExpressionScope();
    ExpressionScope(const ExpressionScope&) = delete;
    ExpressionScope& operator=(const ExpressionScope&) = delete;

    static const std::string& getDomain();

  private:
    std::string before_;
};

// The cases that names of locations and expressions belong to where no domain tells it, with commas between them. Who
// asks for a value says which case he means; without a scope all are meant.
class ExpressionCases {
  public:
    explicit ExpressionCases(const std::string& names);
    ~ExpressionCases();
    ExpressionCases(const ExpressionCases&) = delete;
    ExpressionCases& operator=(const ExpressionCases&) = delete;

    static const std::string& getNames();

  private:
    std::string before_;
};

// The cases that belong to whoever asks for a value, with commas between them. Where nobody has chosen one, the first
// is meant, whichever the user works with now. Without a scope it is that one.
class OwnCases {
  public:
    explicit OwnCases(const std::string& names);
    ~OwnCases();
    OwnCases(const OwnCases&) = delete;
    OwnCases& operator=(const OwnCases&) = delete;

    static const std::string& getNames();
    static std::string getFirst() { return getNames().substr(0, getNames().find(',')); }

  private:
    std::string before_;
};

} // namespace yol
