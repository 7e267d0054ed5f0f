#pragma once

#include "Corvane/src/structure/ModelFiles.h"
#include "yol/Error/UserMsg.h"

#include <string_view>

namespace yol {

// What the readers of model files share: it takes numbered nodes, then elements that name them.
class ModelBuilder {
  public:
    struct Element {
        int number = 0;
        std::array<int, 8> nodes{}; // corners, then midside nodes
        size_t corners = 0, size = 0;

        void addNode(int node, bool isCorner); // one that is there already is left out
    };

    ModelBuilder(std::string file, const std::string& units, bool useMidSideNodes);

    const std::string& getFile() const { return file_; }
    bool usesMidSideNodes() const { return usesMidSideNodes_; }

    void addNode(int number, std::string_view x, std::string_view y, std::string_view z);
    void addElement(const Element& element); // one of less than three corners is skipped
    void useAllNodes();                      // in place of elements
    StructuralModel model;

    static int toInteger(std::string_view field); // as far as it is one; else 0
    [[noreturn]] void refuse(const UserMsg& reason, const CodePlace& place = CodePlace::current()) const;
    void warn(const UserMsg& reason, const CodePlace& place = CodePlace::current()) const;
    void warnOfSkippedElements() const;

  private:
    struct Node {
        int number;
        int vertex; // -1 while no element uses it
        Triplet place;
    };
    Node* findNode(int number);
    int useNode(Node& node);

    std::string file_;
    double scale_;
    bool usesMidSideNodes_;
    std::vector<Node> nodes_;
    bool isSorted_ = true; // by number
    std::vector<int> skipped_;
};

void readCDBFile(ModelBuilder& builder);
void readXMLFile(ModelBuilder& builder);

} // namespace yol
