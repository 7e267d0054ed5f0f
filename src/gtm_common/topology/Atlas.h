#pragma once

#include "gtm_common/database/StateManager.h"

namespace bastel {
class RegionAtlas;
enum class Combination;
} // namespace bastel

namespace gtm {

class NameManager;

// How a composite name is made of other names.
struct Composite {
    static Composite unionOf(std::string name, Names members);

    std::string name;
    bastel::Combination combination;
    std::array<Names, 2> lists; // the second one for differences only
    Names tags;
};

// The definitions of a topology's composite names, stored as the text of a REGION MAP.
class Atlas : public Object {
  public:
    static constexpr int typeId = 3;
    Atlas();
    ~Atlas() override;

    void addComposite(const Composite& composite);
    void destroyComposite(const std::string& name);
    Names getCompositeNames() const;
    Composite getDefinition(const std::string& name) const;
    // The composite names that have this one as a member.
    Names getUsersOf(const std::string& name) const;
    // The primitive names that a composite name stands for; none for other names.
    Names resolveName(const std::string& name) const;

    // Replaces all definitions. After a failure they are as before.
    void setPrimaryMap(const Names& lines);
    // The lines of a map of the active composite names, without their other members.
    Names getActiveZAQ(const std::function<bool(const std::string& name)>& isActive) const;

    void exchange(Attributes& attributes) override;

    NameManager* nameManager = nullptr;

  private:
    std::unique_ptr<bastel::RegionAtlas> atlas_;
};

} // namespace gtm
