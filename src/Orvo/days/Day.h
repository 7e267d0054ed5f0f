#pragma once

#include "Orvo/src/reports/tests/ReportsUser.h"

// A user whose work is recorded as a session, from the first step on. In the evening the engine plays it by itself.
class Day : public ReportsUser {
  public:
    // The session's name is that of its twin in the folder of samples.
    explicit Day(const QString& session);

    Day& load(const QString& results);
    Day& closeCase();
    Day& savePicture(const QString& name);

    // Plays the recording and the sample, each without a display in a folder that holds nothing but the inputs. Both
    // must write the texts that the window wrote; the recording also its pictures and movies.
    void expectSameInBatch(const QStringList& inputs, const QStringList& texts, const QStringList& pictures);

  private:
    QString play(const QString& folder, QString commands, const QStringList& inputs);

    QString session_;
};
