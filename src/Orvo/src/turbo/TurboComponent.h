#pragma once

#include <QStringList>
#include <vector>

// A part of a machine between an inlet and an outlet, as the parameters of its domain describe it. Most are a whole
// domain.
struct TurboComponent {
    enum State { initialised, uninitialised, failed };

    QString name;
    QString domain; // its path
    State state = uninitialised;
    bool isIgnored = false;
    bool isFromFile = true; // where the results know of no machine, the user may make one of their domains

    QString label() const; // "Impeller (Domain 1)"
};
using TurboComponents = std::vector<TurboComponent>;

TurboComponents readTurboComponents(); // of all available domains, in the engine's order
int countInitialised(const TurboComponents& components);

void initialiseComponents(const TurboComponents& components);
void uninitialiseComponents(const TurboComponents& components); // with all others of their domains
void initTurboAll();
void uninitTurboAll();
void setComponentIgnored(const TurboComponent& component, bool isIgnored);

QStringList getBladePaths(const QString& domainList);
