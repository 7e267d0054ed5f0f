#pragma once

#include "yol/GuiProxy/ParamMap.h"

#include <QStringList>

// The options with which results files are loaded.
struct FileLoadParameters {
    FileLoadParameters(); // those that the engine's DATA READER has at present
    void setFromDataReaderParams(const ParamMap&);

    static bool offersComparison();   // YOL_FILE_OPEN_SHOW_COMPARE
    static bool offersLoadOnDemand(); // a beta feature
    static bool mustAppend();         // within the host platform, whose cases stay

    // "Last Case", "Single Case" or "Separate Cases"; other texts are ignored.
    void setMultiConfigurationOption(const QString&);
    QString getMultiConfigurationOption() const { return multiConfigurationOption_; }
    bool isOpenToCompare() const { return openToCompare && offersComparison(); }
    bool isLoadDomainGeometryOnDemand() const { return loadDomainGeometryOnDemand && offersLoadOnDemand(); }

    // The DATA READER block that goes before the load actions for these files.
    QString getDataReaderZAQ(const QStringList& files) const;

    bool appendResults = mustAppend();
    bool clearAllObjects = false;
    bool openToCompare = false;
    bool constructFourierVariables = true;
    bool keepCameraPosition = true;
    bool loadParticleTracks = true;
    bool loadDomainGeometryOnDemand = true;
    bool openInNewView = true;
    bool editCaseNames = false;
    // With what a single file is to be compared: results that are loaded once more, or a case that stays.
    QString fileName, comparedCase;

  private:
    QString multiConfigurationOption_ = "Last Case";
};

// Another case that was loaded from the same file; empty when there is none.
QString findCaseWithSameResultsFile(const QString& caseName);

// The same, but loads the file once more when need be, so that a case can be compared with itself.
// Empty when that fails.
QString getDataReaderLoadZAQ(const QString& caseName);
