#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

// Turns names of domains and domain groups into the paths of domains. It knows those that there were when it was made.
class DomainListExpander {
  public:
    DomainListExpander();

    // Sorted. A name stands for the domains of that name in all cases; what is no domain or group is left out.
    QStringSet expandDomains(const QString& list) const;
    QString expandDomainList(const QString& list) const; // the same, joined by ","

  private:
    std::map<QString, QStringSet> domains_; // by the name and by the path of each domain and group
};

// "Pressure MCA on Line 1" for the averaging "Mass"; the variable itself for "None".
QString getCAVariableName(const QString& variable, const QString& location, const QString& averaging);
