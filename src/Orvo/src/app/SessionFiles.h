#pragma once

#include <QString>

class AppWindow;

// Plays session files and records them. Provides playSession, recordSession, startSession and stopSession.
class SessionFiles {
  public:
    explicit SessionFiles(AppWindow& window);

    bool play(QString file); // asks for one when it is empty
    bool isRecording() const { return isRecording_; }
    void followEngine(); // commands start and stop recordings too

  private:
    void chooseFile();
    void start();
    void stop();
    void updateActions();

    AppWindow& window_;
    QString file_;
    bool appends_ = false, isRecording_ = false;
};
