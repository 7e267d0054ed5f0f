#pragma once

#include "yol/System/ChannelCodec.h"

#include <QObject>

// The command channel to an engine: one frame in, one frame out. EngineStarter makes the real one.
class EngineProtocolInterface : public QObject {
    Q_OBJECT
  public:
    virtual void send(const yol::ChannelFrame&) = 0;
    // Without running the event loop: signals what arrives within the time. False when nothing did. Comes back early
    // when graphics wait to be read.
    virtual bool waitForData(int milliseconds) = 0;
    // The end of this connection is none that the user has chosen: the engine keeps his work.
    virtual void abandon() {}

  Q_SIGNALS:
    void received(const yol::ChannelFrame&);
    void closed();
};
