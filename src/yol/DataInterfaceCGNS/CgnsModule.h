#pragma once

#include "yol/DataInterfaceBase/DIModule.h"

namespace yol {

// Results in CGNS files.
class CgnsModule : public DIModule {
  public:
    std::string recognise(const std::string& file) const override;
    std::unique_ptr<TROVDIImp> open(DIOpenOptions) const override;
};

} // namespace yol
