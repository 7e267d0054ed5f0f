#pragma once

#include <memory>
#include <string>

namespace yol {

// The engine's way to Graphel, the program that does what needs Qt: it draws charts and reads HTML. Graphel is started
// for the first message and ends with the engine. When it fails, the call throws comm::error, and the next one starts
// it anew.
class QtServicesInterface {
  public:
    static QtServicesInterface& instance();

    explicit QtServicesInterface(std::string program);
    ~QtServicesInterface();

    // ">ChartData...", ">Show", ">Hide", ">PrintParams ...", ">Print". Throws data::error when Graphel cannot do it.
    void sendMessage(const std::string& text);
    std::string convertHtmlToText(const std::string& html);

    void shutdown();

  private:
    struct Peer;

    std::string exchange(const std::string& command, bool hasAnswer);

    std::string program_;
    std::unique_ptr<Peer> peer_;
};

} // namespace yol
