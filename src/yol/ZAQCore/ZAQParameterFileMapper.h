#pragma once

#include <string>

namespace yol {

class ZAQObject;

// Knows where a hosting platform has moved files to.
class ExternalFileManager {
  public:
    virtual ~ExternalFileManager() = default;
    virtual std::string getCurrentPath(const std::string& path) const = 0;
};

struct IExternalFileManagerProvider {
    virtual ~IExternalFileManagerProvider() = default;
    virtual ExternalFileManager* getExternalFileManager() const = 0; // null unless a platform hosts the engine
};

// The file that a parameter names, wherever a hosting platform keeps it now. The object must outlive the mapper.
class ZAQParameterFileMapper {
  public:
    ZAQParameterFileMapper(ZAQObject* object, const std::string& parameter,
                           const IExternalFileManagerProvider* provider)
        : object_(object), parameter_(parameter), provider_(provider) {}

    std::string getFilepath() const;
    const IExternalFileManagerProvider* getFileManagerProvider() const { return provider_; }

  private:
    ZAQObject* object_;
    std::string parameter_;
    const IExternalFileManagerProvider* provider_;
};

} // namespace yol
