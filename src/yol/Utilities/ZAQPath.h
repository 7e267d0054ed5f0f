#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace yol {

// The place of an object in the command language: /CASE:a/DOMAIN:Rotor.
// A component is "TYPE:name". One without a name is a singleton, whose type counts as its name too ("/DATA READER").
// Components are numbered from the root, beginning with 0. The root itself has none.
class ZAQPath {
  public:
    ZAQPath() = default;
    // The first slash may be missing.
    ZAQPath(std::string_view path) { append(path); }
    ZAQPath(const std::string& path) { append(path); }
    ZAQPath(const char* path) { append(path); }

    bool empty() const { return path_.empty(); }
    bool isRoot() const { return path_.empty(); }
    bool isSingleton() const;
    int size() const;
    int depth() const { return size(); }

    // "" for the root, so that "/" and a child's component can be added.
    const std::string& getFullPath() const { return path_; }
    std::string getParentPath() const { return std::string(parent()); }
    ZAQPath getParentObject() const;

    // Empty texts for components that don't exist.
    std::string getType(int component) const;
    std::string getName(int component) const;
    std::string getComponent(int component) const;
    std::string getLastType() const;
    std::string getLastName() const;
    std::string getTitle() const; // for the user: the name that he knows it by, "Cut" for /VIEW:Cut/CAMERA

    void push_back(std::string_view type, std::string_view name);
    void push_back(std::string_view component) { append(component); }
    void pop_back() { path_.resize(parent().size()); }
    void setType(std::string_view type); // of the last component
    void setName(std::string_view name); // of the last component
    void setName(int component, std::string_view name);

    // Does the object lie below the ancestor?
    static bool isParent(const ZAQPath& object, const ZAQPath& ancestor);

    // The lines that open the object in command text, each level two blanks further in and the first one `indent`, and
    // the lines that close it. Parameter lines go between the two; each line ends with a line feed.
    void makeZAQPathAndEnd(std::string& open, std::string& close, int indent) const;

    bool operator==(const ZAQPath& other) const = default;
    // Sorts an object directly before those below it.
    bool operator<(const ZAQPath& other) const;

  private:
    void append(std::string_view path);
    std::string_view parent() const;
    std::string_view last() const;
    std::string_view component(int index) const;

    std::string path_; // normalised: /TYPE:name/TYPE
};

} // namespace yol
