#pragma once

#include "ogl/proto/Records.h"
#include "ogl/proto/ViewerNames.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <span>

// The language that engine and viewer speak, for both ends: commands, tokens and the blocks of data behind them.
// ViewerIFSocket carries the bytes.
//
//     link.SendCommand(ViewerCommand::NEW_GRAPHIC, "Plane 1");      // engine
//     link.LoadGraphicBracket(true);
//     link.WriteVertices(xyz);
//     link.LoadGraphicBracket(false);
//
//     while (link.ReadToken() == ViewerToken::VERTICES)             // viewer, after ReadCommand gave LOAD_GRAPHIC
//         link.ReadVertices(xyz);
//
// Every operation returns whether it succeeded; after a failure the position in the stream is lost until the next
// command, and the reason stands on standard error. Readers take what the peer announces only as far as it really
// arrives, so that a false size costs no memory.
class ViewerIF {
  public:
    virtual ~ViewerIF() = default;

    // 120, or 110 while an older state file is read: its symbols have no offset.
    int interfaceVersion = 120;

    // Commands. Bytes before the next command are skipped.
    ViewerCommand ReadCommand();
    bool WriteCommand(ViewerCommand command);
    bool SendCommand(ViewerCommand command); // complete commands
    bool SendCommand(ViewerCommand command, const std::string& text);
    bool SendCommand(ViewerCommand command, int32_t value);

    // The argument of a command or parameter token.
    bool ReadInt(int32_t& value);
    bool ReadString(std::string& text);

    // Tokens. A list of them ends with DONE.
    ViewerToken ReadToken();
    bool WriteToken(ViewerToken token);
    bool LoadGraphicBracket(bool begin);   // LOAD_GRAPHIC, later DONE
    bool SetParametersBracket(bool begin); // SET_PARAMETRS, later DONE

    // Parameters, between the brackets.
    bool WriteIntParameter(ViewerToken token, int32_t value);
    bool WriteTextParameter(ViewerToken token, const std::string& text);
    // CAMERA: name, scale, defscale, pivot point, pan, quaternion, rotation xyz. CAMERA2: name, scale, defscale, pivot,
    // eye, up.
    bool WriteCamera(std::span<const std::string, 7> texts);
    bool WriteCamera2(std::span<const std::string, 6> texts);
    bool ReadCamera(std::span<std::string> texts);

    // Object data. Writers send the token and its blocks; readers follow ReadToken. A list that must match the
    // vertices, lines or faces is refused when its length is not the expected one.
    bool WriteVertices(std::span<const float> xyz);
    bool ReadVertices(std::vector<float>& xyz);
    bool WriteLines(std::span<const int32_t> pairs);
    bool ReadLines(std::vector<int32_t>& pairs);
    bool WriteFaces(int32_t count, std::span<const int32_t> entries);
    bool WriteStreakLines(int32_t dimension, std::span<const int32_t> lengths);
    bool ReadPairList(int32_t& count, std::vector<int32_t>& entries); // FACES: polygons; STREAK_LINES: dimension
    // VERTEX_COLOR, LINE_COLOR, FACE_COLOR
    bool WriteSingleValue(ViewerToken token, float value);
    bool ReadSingleValue(float& value);
    // VERTEX_COLORS, VERTEX_TRANSPARENCIES, LINE_COLORS, FACE_COLORS, VERTEX_TIMES, VERTEX_DIMENSIONS
    bool WriteValues(ViewerToken token, std::span<const float> values);
    bool ReadCountedValues(std::size_t expected, std::vector<float>& values);
    bool ReadCheckedValues(std::size_t expected, std::vector<float>& values); // the last two of them
    // VERTEX_ORIENTATIONS, VERTEX_DIRECTIONS, VERTEX_NORMALS, FACE_NORMALS
    bool WriteVectors(ViewerToken token, std::span<const float> xyz);
    bool ReadCheckedVectors(std::size_t expected, std::vector<float>& xyz);
    bool WriteColorMap(std::span<const float> entries); // value r g b; both inside LOAD_GRAPHIC and SET_PARAMETRS
    bool ReadColorMap(std::vector<float>& entries);
    bool WriteTransparencyMap(std::span<const float> entries); // value transparency
    bool ReadTransparencyMap(std::vector<float>& entries);

    bool Write(const FaceSetsRecord& record);
    bool Write(const ExtrusionRecord& record);
    bool Write(const SymbolInstancesRecord& record);
    bool Write(const SymbolRecord& record);
    bool Write(const TextsRecord& record);
    bool Write(const LegendRecord& record);
    bool Write(const LabelRecord& record);
    bool Write(const ImageRecord& record);
    bool Write(const TextureRecord& record);
    bool Read(FaceSetsRecord& record);
    bool Read(ExtrusionRecord& record);
    bool Read(SymbolInstancesRecord& record);
    bool Read(SymbolRecord& record);
    bool Read(TextsRecord& record);
    bool Read(LegendRecord& record);
    bool Read(LabelRecord& record);
    bool Read(ImageRecord& record);
    bool Read(TextureRecord& record);

    // Questions of the engine: it sends the command and waits for the answer; the viewer reads the arguments after
    // ReadCommand and replies.
    bool RequestCamera(const std::string& view, CameraRecord& camera);
    bool ReplyCamera(const CameraRecord& camera);
    bool RequestViewerSize(int32_t& width, int32_t& height);
    bool ReplyViewerSize(int32_t width, int32_t height);
    bool RequestProjectedArea(const float (&direction)[3], const std::vector<std::string>& names, float& area);
    bool ReadProjectedAreaRequest(float (&direction)[3], std::vector<std::string>& names);
    bool ReplyProjectedArea(float area);

    // What was written so far leaves now. Complete commands, replies and brackets do it by themselves.
    virtual bool Flush() = 0;

  protected:
    // One unit of the stream, `size` bytes long. It is taken from, or put into, the pieces of memory that the function
    // hands out for the bytes still to come (never more than those).
    using Source = std::function<std::span<const std::byte>(std::size_t left)>;
    using Target = std::function<std::span<std::byte>(std::size_t left)>;
    virtual bool writeTransfer(std::size_t size, const Source& next) = 0;
    virtual bool readTransfer(std::size_t size, const Target& next) = 0;
    virtual bool readPlain(std::byte* data, std::size_t size) = 0; // outside the units: the search for a sync word

  public:
    struct Frame; // private in spirit: how commands and tokens begin

  private:
    class BlockWriter;
    class BlockReader;
    struct ListCheck {
        std::optional<std::size_t> expected;
        bool alone = false; // one more block must follow the count, no more
    };

    template <class Describe>
    bool writeBlocks(ViewerToken token, const Describe& describe);
    template <class Describe>
    bool readBlocks(const Describe& describe);
    template <class Record>
    bool writeRecord(ViewerToken token, const Record& record);
    template <class Record>
    bool readRecord(Record& record);
    template <class T>
    bool writeList(ViewerToken token, std::span<const T> numbers, std::size_t width);
    template <class T>
    bool readList(std::vector<T>& numbers, std::size_t width, const ListCheck& check);
    bool writePairList(ViewerToken token, int32_t count, std::span<const int32_t> entries);
    bool writeInt(int32_t value);
    bool writeText(const std::string& text);

    bool writeBytes(const void* data, std::size_t size);
    bool readBytes(void* data, std::size_t size);
    bool writeNumber(int32_t value);
    bool readNumber(int32_t& value);
    bool writeFrame(const Frame& frame, std::string_view name);
    bool findKey(std::string_view key);
    std::optional<std::string> readName(const Frame& frame);
};
