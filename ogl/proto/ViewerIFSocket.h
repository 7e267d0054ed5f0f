#pragma once

#include "ogl/proto/ViewerIF.h"

#include <functional>

// Carries the viewer protocol over two connections, one to read and one to write. Either may also be an open file: a
// recorded stream is replayed and a state file written through the same object. Handles belong to the caller until
// CloseReadSocket or CloseWriteSocket is called.
//
// Environment: COMPRESSBUFFERSIZE, the same at both ends, packs larger blocks; VIEWER_TRACE_SOCKET records all that the
// viewer reads in "viewer.trc", which it can show again.
class ViewerIFSocket : public ViewerIF {
  public:
    enum Role { peer, viewer };
    explicit ViewerIFSocket(Role role = peer);
    ~ViewerIFSocket() override;
    ViewerIFSocket(const ViewerIFSocket&) = delete;
    ViewerIFSocket& operator=(const ViewerIFSocket&) = delete;

    // connected: a live peer, in contrast to a file
    void SetReadSocket(int handle, bool connected);
    void SetWriteSocket(int handle, bool connected);
    int GetReadSocket() const { return readHandle_; }
    int GetWriteSocket() const { return writeHandle_; }
    bool HasReadSocket() const { return readHandle_ >= 0; }
    bool HasWriteSocket() const { return writeHandle_ >= 0; }
    bool IsReadSocketConnected() const { return readHandle_ >= 0 && readConnected_; }
    bool IsWriteSocketConnected() const { return writeHandle_ >= 0 && writeConnected_; }
    void CloseReadSocket();
    void CloseWriteSocket();

    // Whether something can be read without waiting longer than this: data, or the end of the connection. Always true
    // for a file. Only this knows: a peer's data may be here although its handle has nothing more to read.
    bool waitForData(int milliseconds) const;

    // Asked every second while the peer neither takes nor sends anything; false gives it up, as if it had ended.
    // Without this we wait for ever.
    std::function<bool()> isWorthWaiting;

    // The viewer's way to an engine that listens on this port of this computer: afterwards both connections stand.
    bool connectToEngine(int port);

    int GetCompressBufferSize() const { return compressBufferSize_; }
    void SetCompressBufferSize(int size) { compressBufferSize_ = size > 0 ? size : 0; }

    bool Flush() override;

  protected:
    bool writeTransfer(std::size_t size, const Source& next) override;
    bool readTransfer(std::size_t size, const Target& next) override;
    bool readPlain(std::byte* data, std::size_t size) override;

  private:
    std::ptrdiff_t readSome(std::byte* data, std::size_t size);
    bool writePlain(const std::byte* data, std::size_t size);
    bool send(const std::byte* data, std::size_t size);
    bool waitForRoom() const;

    int readHandle_ = -1;
    int writeHandle_ = -1;
    bool readConnected_ = false;
    bool writeConnected_ = false;
    int compressBufferSize_ = 0;
    int traceFile_ = -1;
    std::vector<std::byte> unsent_;
    // Of a peer; a file is read to the byte, for others read on where we stop.
    std::vector<std::byte> received_;
    std::span<const std::byte> unread_; // of what was received
    int receivedFrom_ = -1;
};
