#pragma once

#include "yol/GuiProxy/ParamMap.h"

#include <QStringList>

// The commands of one step of a turbo plot, in the order of adding. They are sent whole or not at all, between two
// comments that tell the reader of a recorded session what they are.
class TurboMacroText {
  public:
    TurboMacroText(const QString& macro, const QString& step) : macro_(macro), step_(step) {}

    void set(const QString& path, const ParamMap& values);
    void addAction(const QString& line); // as QStringActionBuilder makes it
    // These two leave out objects that neither exist nor were set in this text.
    void remove(const QStringList& paths);
    void show(const QString& view, const QStringList& paths, bool areShown = true); // after all the rest
    void showAlike(const QString& view, const QStringList& others); // what is shown and hidden in it so far
    void centre(const QString& view);                               // then this, if it is on screen

    void send();
    bool run(); // waits; false when the engine has refused something

  private:
    QString takeText();
    QStringList existing(QStringList paths) const;

    QString macro_, step_;
    QStringList pieces_; // an empty one could not be written
    QStringList made_;
    std::map<std::pair<bool, QString>, QStringList> visibility_; // hidden before shown, by view
    QString centred_;
};
