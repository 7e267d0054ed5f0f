#pragma once

#include <memory>

namespace yol {

class DataConversionInfo;

// Turns an object into its part of a report or of an exported file.
struct StateConverterIF {
    virtual void convert(DataConversionInfo& info) = 0; // dispatches on info.getFormat()
    virtual ~StateConverterIF() = default;
};

// A further base of object classes that can be part of a report. Their constructor registers a converter.
class ConvertibleObject {
  public:
    ConvertibleObject() = default;
    ConvertibleObject(const ConvertibleObject&) {} // a copy gets a converter of its own
    ConvertibleObject& operator=(const ConvertibleObject&) { return *this; }
    virtual ~ConvertibleObject() = default;

    void registerConverter(StateConverterIF* converter) { converter_.reset(converter); } // takes ownership
    bool isConvertible() const { return converter_ != nullptr; }
    void convert(DataConversionInfo& info);

  private:
    std::unique_ptr<StateConverterIF> converter_;
};

} // namespace yol
