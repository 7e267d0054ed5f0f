#pragma once

#include "yol/GuiApplication/ConfigStoreBase.h"

#include <iosfwd>

// What the program was started with.
struct CommandLine {
    QStringList resultsFiles;   // -f, again for each
    QString stateFile;          // -t, or a lone -f that ends in .cst
    QString sessionFile;        // -s, or a lone -f that ends in .cse
    QString monitorDirectory;   // -i: of a running solver
    QString multiConfigMode;    // -m: one of multiConfiguration, or empty
    int port = 0;               // -p: of the engine
    bool useRandomPort = false; // -r
    bool useRemoteHost = false; // -c: join an engine that runs,
    QString remoteHost;         // -d: on this host,
    int remotePort = 0;         // -v: whose viewer connects to this port
    QString parentWindow;       // -w: number of a window of the hosting platform,
    int externalPort = 0;       // -x: and its port
    QStringList warnings;       // for the window: who starts the program from a desktop sees no terminal

    static const char* usage();

    // Only the first letter of an option counts. False after a message about a missing or wrong value.
    bool parse(const QStringList& arguments, std::ostream& messages);
};

class ConfigStore : public ConfigStoreBase {
  public:
    explicit ConfigStore(CommandLine commandLine = {});
    static ConfigStore* instance();

    const CommandLine& commandLine() const { return commandLine_; }
    bool getUseRemoteHost() const override { return commandLine_.useRemoteHost; }
    bool isInTovalin() const { return commandLine_.externalPort > 0; } // a hosting platform has started the program

  private:
    CommandLine commandLine_;
};
