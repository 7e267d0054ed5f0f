/*
 * Carries out numbered requests on a primary, a secondary and a plain text file whose handles live
 * in an IocntState between calls. A request code is the index into a table that names the method
 * to run and what it needs; checkArguments tests the caller's records, iocnt tests for an open
 * file, and a Request made for that one call does the work. Most methods act on the current file,
 * which opening, selecting and closing change. Requests that handle a data set in pieces go on
 * from the stream position and format the earlier ones left, so their order matters.
 */
#include "io/Request.h"

#include "io/Compression.h"
#include "io/DataSet.h"
#include "io/DataSetHeader.h"
#include "io/FileIndex.h"
#include "yol/Utilities/InputFile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace solverfile {

namespace {

// Carries out one request. Each operation stands in the table below under its code.
class Request {
  public:
    // The record is dereferenced here, so data must not be null even for requests that make no use
    // of it. checkArguments sees to that for iocntc; callers of iocnt must do so themselves.
    Request(const ErrorCallback& callback, IO_header* header, IO_data* data, IocntState& state)
        : callback_(callback), header_(header), data_(*data), state_(state) {
        // The files outlast the call, so they get the present caller's callback each time;
        // messages from the file functions then go to whoever makes this request.
        for (IocntState::Slot* const slot : {&state.primary, &state.secondary, &state.text})
            slot->file.callback = callback;
    }

    // ---- files

    int openPrimary() { return openDataFile(state_.primary, "iocnt: open the primary file failed\n"); }
    int openSecondary() { return openDataFile(state_.secondary, "iocnt: open the secondary file failed\n"); }

    // Both files are closed even if the first close fails, and the primary file's code wins when
    // both do. The text file stays open, as it has its own request.
    int closeAll() {
        // With no current file, requests marked openFile are refused until a file is opened or
        // selected again.
        state_.current = nullptr;
        const int secondary = iif_close(state_.secondary.file);
        const int primary = iif_close(state_.primary.file);
        if (secondary)
            fail(secondary, "iocnt: close the secondary file failed\n");
        if (primary)
            fail(primary, "iocnt: close primary file failed\n");
        return primary ? primary : secondary;
    }

    int closeSecondary() {
        // The primary file becomes current whether or not the close succeeds, so the selection
        // never stays on the file being closed.
        state_.current = &state_.primary;
        const int code = iif_close(state_.secondary.file);
        return code ? fail(code, "iocnt: close the secondary file failed\n") : code;
    }

    int selectPrimary() { return select(state_.primary); }
    int selectSecondary() { return select(state_.secondary); }

    int giveFile() {
        // The address of the current handle travels as an integer, 0 when there is none. The
        // handle belongs to the state and must not be used once that is gone.
        data_.offsetarray[0] = reinterpret_cast<intptr_t>(state_.current ? &state_.current->file : nullptr);
        return IO_OK;
    }

    int fileExists() { return yol::openInput(fileName()) ? IO_OK : IO_NO_FILE; }

    // ---- formats

    int setFormatLetter() {
        const char letter = data_.chararray[0];
        // The letters U, u, L and l get level 5, other letters such as F get none.
        Format format(letter, std::strchr("UuLl", letter) ? '5' : '\0');
        const int code = iofmt_make_native(callback_, format);
        // Serves the requests that read in pieces. Writing picks its format anew in chooseFormat
        // and overwrites this one.
        if (!code)
            slot().format = format;
        return code;
    }

    int setFormat() {
        // Kept for the whole state, not for one file, and first interpreted when chooseFormat
        // needs it.
        state_.explicitFormat = text();
        return IO_OK;
    }

    int isNative() {
        if (!slot().format.isValid())
            return IO_FORMAT_ERR;
        // IO_NATIVE_ORDER is an answer here and not a failure, so no message goes with it.
        return slot().format.isNative() ? static_cast<int>(IO_NATIVE_ORDER) : static_cast<int>(IO_OK);
    }

    // ---- whole data sets

    int deleteDataSet() { return deleteIn(slot(), "iocnt: setfilebusyflag failed when deleting a data set\n"); }
    int deleteInPrimary() {
        return deleteIn(state_.primary, "iocnt: setfilebusyflag failed when req =IO_DELETE_PRIMARY_DS\n");
    }

    int writeDataSet() {
        // The file is marked busy before anything in it changes; if that fails, nothing is
        // written.
        if (const int code = makeBusy(slot(), "iocnt: setfilebusyflag failed when writing a data set\n"))
            return code;
        const int code = write_dataset(chooseFormat(), *header_, data_, file());
        return code ? fail(code, "iocnt: write dataset failed\n") : code;
    }

    int locate() { return locateIn(slot()); }
    int locateInPrimary() { return locateIn(state_.primary); }
    int read() { return readFrom(slot(), ""); }
    int readFromPrimary() { return readFrom(state_.primary, ""); }
    // The caller puts the wanted type into the header's istrct before the request, where the plain
    // reads pass an empty text and take the type as stored.
    int readAs() { return readFrom(slot(), header_->istrct); }
    int readFromPrimaryAs() { return readFrom(state_.primary, header_->istrct); }

    int copyDataSet() {
        if (const int code = makeBusy(slot(), "iocnt: setfilebusyflag failed when req =IO_COPY_DATASET\n"))
            return code;
        // The source is the primary file at offsetarray[0], while the copy goes to the current
        // file.
        IifHandle& source = state_.primary.file;
        // The openFile need covers only the current file, so the primary stream is tested here.
        if (!source.stream || !seekTo(source.stream, data_.offsetarray[0]))
            return failSystem(IO_SEEK_ERR, "iocnt: (can't go to the dataset location) syserr:");
        const int code = copy_dataset(header_->what, header_->where, *header_->when, file(), source);
        return code ? fail(code, "iocnt: copy_dataset failed\n") : code;
    }

    int copyAll() { return copy(CopyWhen::all, "IO_COPY_ALLVALID_DS", "copy_allvalid_ds"); }
    int copyUnchanging() { return copy(CopyWhen::zeroOnly, "IO_COPY_WHEN0_DS", "copy_when0_ds"); }
    int copyCompressed() { return copy(CopyWhen::compress, "IO_COPY_DS_COMPRESS_WHEN", "copy_all_ds_compress_when"); }

    // ---- data sets in pieces

    int readHeader() {
        // Sets the stream behind the header for readValues or readBlocked, which take the number
        // and type of the records from the header filled here.
        IifHandle& from = file();
        if (!seekTo(from.stream, data_.offsetarray[0]))
            return failSystem(IO_SEEK_ERR, "iocnt: (can't go to the dataset location) syserr:");
        // This stores the data set's format in the slot, and channel() picks it up from there. The
        // header and the values read later would otherwise be taken in the format of an earlier
        // data set.
        if (const int code = read_located_dataset_start(from, slot().format))
            return fail(code, "iocnt: read dataset start block failed\n");
        const int code = read_header(channel(), *header_);
        return code ? fail(code, "iocnt: read dataset header failed\n") : code;
    }

    // Starts a data set at the end of the data and leaves the stream behind the header for the
    // values. offsetarray[0] receives the position of the length and offsetarray[1] the position
    // just behind it.
    int writeHeader() {
        if (const int code = makeBusy(slot(), "iocnt: setfilebusyflag failed when writing a data set header\n"))
            return code;
        if (const int code = dropStoredIndex(file()))
            return code;
        // Each later piece chooses its format again, so the explicit format must not change until
        // the data set is complete.
        const Channel to = outputChannel();
        // Three bytes without a closing zero, such as U, 5 and a newline.
        const char formatBytes[] = {to.format.letter, to.format.level, '\n'};
        if (!seekTo(to.stream, file().endOfData))
            return failSystem(IO_SEEK_ERR, "iocnt: (can't go to the dataset location) syserr:");
        if (writeBytes(to, formatBytes, "iocnt"))
            return fail(IO_WRITE_ERR, "iocnt: (can't write the dataset format) syserr:");
        // The length isn't known yet, so a 0 holds its place. To fill it in, the caller must keep
        // this position, seek back to it and call writeLength.
        data_.offsetarray[0] = tellPosition(to.stream);
        if (trovwriteOffset(to, 0))
            return fail(IO_WRITE_ERR, "iocnt: can't write dataset length\n");
        data_.offsetarray[1] = tellPosition(to.stream);
        if (const int code = trovwriteString(to, std::string_view("*DATASET")))
            return fail(code, "iocnt: can't write dataset tag\n");
        // Without a block factor the values come as one unit, and must be read as one.
        if (to.format.isCompressible() && *header_->blockfactor <= 1)
            *header_->blockfactor = std::max(1, *header_->nstrct);
        // The adjusted factor is also seen by the caller: 500 records with a factor of 1 give 500,
        // and no records give 1, never 0.
        const int code = write_header(to, *header_);
        return code ? fail(code, "iocnt: write header failed\n") : code;
    }

    int readValues() {
        const int code = read_data(channel(), *header_->nstrct, header_->istrct, data_);
        return code ? fail(code, "iocnt: read data failed\n") : code;
    }

    int readBlocked() {
        // Without records there is no unit to read, so the stream isn't touched.
        const int code = *header_->nstrct > 0 ? read_blocked_data(channel(), *header_, data_, "") : 0;
        return code ? fail(code, "iocnt: read data failed\n") : code;
    }

    int writeValues() {
        const int code = write_data(outputChannel(), *header_->nstrct, header_->istrct, data_);
        return code ? fail(code, "iocnt: write data failed\n") : code;
    }

    int writeEndTag() {
        const int code = trovwriteString(outputChannel(), std::string_view("*ENDDATASET"));
        return code ? fail(code, "iocnt: can't write dataset end tag\n") : code;
    }

    int writeLength() {
        // Writes at the present position, so a seek to the place given by writeHeader comes first.
        // That position and the length both travel in offsetarray[0], one after the other.
        const int code = trovwriteOffset(outputChannel(), data_.offsetarray[0]);
        return code ? fail(code, "iocnt: can't write dataset length\n") : code;
    }

    int readTag() {
        const int code = read_datatag(channel());
        return code ? fail(code, "iocnt: can't read datatag length\n") : code;
    }

    int writeTag() {
        const int code = write_datatag(outputChannel());
        return code ? fail(code, "iocnt: can't write datatag length\n") : code;
    }

    int writeCompressed() {
        // The header's number of records counts the bytes in chararray here. A negative number
        // becomes 0 before the cast, which would turn it into a huge size.
        const int code = write_compressed_data(outputChannel(),
                                               {data_.chararray, static_cast<size_t>(std::max(0, *header_->nstrct))});
        return code ? fail(code, "iocnt: write compressed data failed\n") : code;
    }

    int readCompressed() {
        // Nothing is read without room for it, and the stream stays where it is.
        if (*data_.numchar <= 0)
            return IO_OK;
        const int code = read_compressed_data(channel(), *data_.numchar, data_.chararray);
        // Too little room and data that isn't compressed are answers the caller can act on, so
        // they come back without a message.
        const bool isAnswer = code == IO_OK || code == IO_MEMORY_ERR || code == IO_NOT_COMPRESSED;
        return isAnswer ? code : fail(code, "iocnt: read compressed data failed\n");
    }

    // ---- positions and the index

    int tell() {
        data_.offsetarray[0] = tellPosition(file().stream);
        *data_.numoffset = 1;
        return data_.offsetarray[0] >= 0
                   ? static_cast<int>(IO_OK)
                   : failSystem(IO_TELL_ERR, "iocnt: (can't tell the current position for the dataset) syserr:");
    }

    int seek() {
        return seekTo(file().stream, data_.offsetarray[0])
                   ? static_cast<int>(IO_OK)
                   : failSystem(IO_SEEK_ERR, "iocnt: (can't go to the offset position for the dataset) syserr:");
    }

    int setEndOfData() {
        // The next writeHeader starts at this position. The request therefore belongs behind the
        // last piece of a data set, before any seek back to fill in the length.
        const int64_t position = tellPosition(file().stream);
        if (position < 0)
            return failSystem(IO_TELL_ERR, "iocnt: (can't go to the index location) syserr:");
        file().endOfData = position;
        return IO_OK;
    }

    int giveEndOfData() {
        data_.offsetarray[0] = file().endOfData;
        return IO_OK;
    }

    int insertEntry() {
        file().index.insert(
            {header_->what, header_->where, *header_->when, data_.offsetarray[0], data_.offsetarray[1]});
        // The entry is so far only in the handle's index; the flag marks that index as changed,
        // and updateIndex is a request of its own.
        file().indexIsStale = true;
        return IO_OK;
    }

    int countEntries() {
        data_.intrarray[0] = static_cast<int32_t>(file().index.size());
        return IO_OK;
    }

    int updateIndex() {
        update_index(file());
        return IO_OK;
    }

    int rebuildIndex() {
        // Raised before the index is made again, so it is set even when that fails.
        file().indexIsStale = true;
        const int code = recreate_indextable(file());
        return code ? fail(code, "iocnt: cannot recreate index\n") : code;
    }

    // ---- a plain text file

    int openText() {
        // The slot holds one text file at a time. The result of this close is ignored, as only the
        // new file matters to the request.
        iif_close_text(textFile());
        const int code = iif_open(textFile(), fileName(), "d");
        return code ? fail(code, "iocnt: opening the plain file failed\n") : code;
    }

    int closeText() {
        const int code = iif_close_text(textFile());
        return code ? fail(code, "iocnt: close the plain text file failed\n") : code;
    }

    int readTextLine() {
        std::string line;
        // numchar tells the room in chararray, and a negative value counts as none.
        const auto room = static_cast<size_t>(std::max(0, *data_.numchar));
        if (!beginText(IO_READ_ERR))
            return IO_READ_ERR;
        if (!readLine(textFile().stream, line, room))
            return fail(IO_READ_ERR, "iocnt: read from the plain text file failed\n");
        // The copy has no limit of its own and relies on readLine keeping to the room given. No
        // closing zero is written.
        std::copy(line.begin(), line.end(), data_.chararray);
        if (line.size() < room)
            data_.chararray[line.size()] = ' '; // callers take the text as blank-padded
        return IO_OK;
    }

    int writeTextLine() {
        // The length comes from numchar alone, so a zero among the characters doesn't end the text
        // here.
        return writeText("iocnt: write to the plain text file failed\n", [&](const Channel& to) {
            return trovwriteString(to, {data_.chararray, static_cast<size_t>(std::max(0, *data_.numchar))});
        });
    }

    int readTextIntegers() {
        // The caller says in numintr how many numbers to read. readText positions the stream first
        // and turns a failure of the lambda into IO_READ_ERR.
        return readText("iocnt: fail to read integers from the plain text file\n", [&](const Channel& from) {
            return trovreadIntr(from, {data_.intrarray, static_cast<size_t>(std::max(0, *data_.numintr))});
        });
    }

    int writeTextIntegers() {
        return writeText("iocnt: fail to write integers to the plain text file\n", [&](const Channel& to) {
            return trovwriteIntr(to, {data_.intrarray, static_cast<size_t>(std::max(0, *data_.numintr))});
        });
    }

    int readTextReals() {
        return readText("iocnt: fail to read real numbers from the plain text file\n", [&](const Channel& from) {
            return trovreadReal(from, {data_.realarray, static_cast<size_t>(std::max(0, *data_.numreal))});
        });
    }

    int writeTextReals() {
        return writeText("iocnt: fail to write real numbers to the plain text file\n", [&](const Channel& to) {
            return trovwriteReal(to, {data_.realarray, static_cast<size_t>(std::max(0, *data_.numreal))});
        });
    }

  private:
    int fail(int code, const char* message) { return report(callback_, code, message); }
    int failSystem(int code, const char* message) { return trovsystemErr(callback_, code, message); }

    // There must be a current file: each operation that comes here carries openFile in the table,
    // and the others name the primary or the text slot directly.
    IocntState::Slot& slot() { return *state_.current; }
    IifHandle& file() { return slot().file; }
    IifHandle& textFile() { return state_.text.file; }
    // Uses the format last stored in the slot, by reading a start block, by setFormatLetter or by
    // a write.
    Channel channel() { return file().channel(slot().format); }

    // The characters given, all up to the closing zero when no number is given.
    std::string text() const {
        const int32_t length = data_.numchar ? *data_.numchar : 0;
        const std::string_view all(data_.chararray ? data_.chararray : "");
        // A number given is only an upper limit, as a zero within it ends the text. Blanks are
        // kept: "run.dat" with a length of 7 gives all seven characters, and so does a length of
        // 20 if a zero follows them.
        return length > 0 && data_.chararray ? std::string(data_.chararray, strnlen(data_.chararray, length))
                                             : std::string(all);
    }
    std::string fileName() const { return text(); }

    int openDataFile(IocntState::Slot& target, const char* failure) {
        std::string name = fileName();
        std::string_view access = "d";
        // A leading mark chooses the access and isn't part of the name: "<run.dat" opens run.dat
        // with access "r", ">run.dat" with "w".
        if (name.starts_with('<') || name.starts_with('>')) {
            access = name[0] == '<' ? "r" : "w";
            name.erase(0, 1);
        }
        iif_close(target.file);
        const int code = iif_open_checked(target.file, name, access);
        // The primary file becomes current even when it fails to open, so that later requests
        // don't go on with another file. A secondary file that fails leaves the selection as it
        // was.
        if (!code || &target == &state_.primary)
            state_.current = &target;
        return code ? fail(code, failure) : code;
    }

    int select(IocntState::Slot& target) {
        // The file need not be open; if it isn't, the next request that needs an open file is
        // refused by iocnt.
        state_.current = &target;
        return IO_OK;
    }

    Channel outputChannel() { return file().channel(chooseFormat()); }

    // Whatever is read or written next has this format too.
    Format chooseFormat() {
        const Format chosen = state_.explicitFormat.empty() ? Format('U', '5') : Format(state_.explicitFormat);
        // The environment wins over the format set by request, and that one over U5.
        Format format = Format::fromEnvironment().value_or(chosen);
        iofmt_make_native(callback_, format);
        // Storing it in the slot is a side effect that channel() depends on for reads following a
        // write.
        return slot().format = format;
    }

    int makeBusy(IocntState::Slot& target, const char* failure) {
        const int code = setfilebusyflag(target.file);
        return code ? fail(code, failure) : code;
    }

    int deleteIn(IocntState::Slot& target, const char* busyFailure) {
        if (const int code = makeBusy(target, busyFailure))
            return code;
        const int code = delete_ds(*header_, target.file);
        return code ? fail(code, "iocnt: delete a dataset failed\n") : code;
    }

    int locateIn(IocntState::Slot& target) {
        const int code = locate_dataset(*header_, data_, target.file);
        // Finding nothing or having arrays too small is a normal outcome, left to the caller
        // without a message.
        const bool isAnswer = code == IO_OK || code == IO_MEMORY_ERR || code == IO_NOT_FOUND;
        return isAnswer ? code : fail(code, "iocnt: _locate_dataset failed\n");
    }

    int readFrom(IocntState::Slot& source, const char* wantedType) {
        // Requests on the primary file don't carry openFile, since another file may be current, so
        // the stream is tested here.
        if (!source.file.stream || !seekTo(source.file.stream, data_.offsetarray[0]))
            return failSystem(IO_SEEK_ERR, "iocnt: (can't go to dataset location) syserr:");
        const int code = read_located_dataset_as(source.file, *header_, data_, wantedType, &source.format);
        // After IO_MEMORY_ERR the caller can enlarge its arrays and repeat the request, as each
        // attempt seeks to the data set again.
        return code && code != IO_MEMORY_ERR ? fail(code, "iocnt: read_located_dataset failed\n") : code;
    }

    int copy(CopyWhen which, const char* request, const char* operation) {
        if (const int code = setfilebusyflag(file()))
            return report(callback_, code, "iocnt: setfilebusyflag failed when req =%s\n", request);
        // Copies from the primary file into the current one, which is why only the current file
        // was marked busy.
        const int code = copy_all_ds(file(), state_.primary.file, which);
        return code ? report(callback_, code, "iocnt: %s failed\n", operation) : code;
    }

    // Between reading and writing a stream must be positioned.
    bool beginText(int code) {
        // A move by 0 keeps the place in the file yet allows the direction to change. It comes
        // before each text request because the direction of the last one isn't recorded.
        if (textFile().stream && seekBy(textFile().stream, 0))
            return true;
        fail(code, "iocnt: no plain text file is opened\n");
        return false;
    }

    template <class Read>
    int readText(const char* failure, Read read) {
        if (!beginText(IO_READ_ERR))
            return IO_READ_ERR;
        // The reader's own code is replaced by IO_READ_ERR, so callers see one code whatever went
        // wrong.
        return read(textFile().channel('F')) ? fail(IO_READ_ERR, failure) : static_cast<int>(IO_OK);
    }

    template <class Write>
    int writeText(const char* failure, Write write) {
        // The stream is tested before the file is marked busy, so a missing text file gives
        // IO_WRITE_ERR and its own message.
        if (!beginText(IO_WRITE_ERR))
            return IO_WRITE_ERR;
        if (const int code = makeBusy(state_.text, "iocnt: setfilebusyflag failed when writing a plain text file\n"))
            return code;
        return write(textFile().channel('F')) ? fail(IO_WRITE_ERR, failure) : static_cast<int>(IO_OK);
    }

    const ErrorCallback& callback_;
    // A pointer and not a reference, because it may be null for operations that need neither
    // header nor records.
    IO_header* header_;
    IO_data& data_;
    IocntState& state_;
};

// What a request needs from its caller.
enum Needs : int {
    nothing = 0,
    // Tested in iocnt, which knows the state; the other needs concern the caller's records and are
    // tested in checkArguments.
    openFile = 1,    // a current file
    header = 2,      // complete
    offsets = 4,     // offsetarray
    names = 8,       // stringarray and intrarray
    records = 16,    // NUMBER and DATATYPE of the header
    characters = 32, // chararray
    integers = 64,   // intrarray
    reals = 128      // realarray
};

// One row of the table: the method to call on the Request, and its needs as bits joined by |. Each
// need is a power of two so that they can be combined.
struct Operation {
    int (Request::*run)();
    int needs;
};

// The position in the table is the request code, from 0 for openPrimary to 51 for readBlocked. A
// row put in or taken out anywhere but at the end shifts the codes behind it and breaks callers.
// insertEntry stands at both 24 and 40, so its two codes do the same.
constexpr Operation operations[] = {
    {&Request::openPrimary, characters},
    {&Request::closeAll, nothing},
    {&Request::openSecondary, characters},
    {&Request::closeSecondary, nothing},
    {&Request::setFormatLetter, openFile | characters},
    {&Request::deleteDataSet, openFile | header},
    {&Request::writeDataSet, openFile | header},
    {&Request::locate, openFile | header | offsets | names},
    {&Request::locateInPrimary, header | offsets | names},
    {&Request::deleteInPrimary, header},
    {&Request::read, openFile | header | offsets},
    {&Request::readHeader, openFile | header | offsets},
    {&Request::writeHeader, openFile | header | offsets},
    {&Request::readValues, openFile | records},
    {&Request::writeValues, openFile | records},
    {&Request::countEntries, openFile | integers},
    {&Request::copyDataSet, openFile | header | offsets},
    {&Request::copyAll, openFile},
    {&Request::readFromPrimary, header | offsets},
    {&Request::writeEndTag, openFile},
    {&Request::tell, openFile | offsets},
    {&Request::writeLength, openFile | offsets},
    {&Request::seek, openFile | offsets},
    {&Request::setEndOfData, openFile},
    {&Request::insertEntry, openFile | header | offsets},
    {&Request::giveEndOfData, openFile | offsets},
    {&Request::readTag, openFile},
    {&Request::writeTag, openFile},
    {&Request::selectPrimary, nothing},
    {&Request::selectSecondary, nothing},
    {&Request::openText, characters},
    {&Request::closeText, nothing},
    {&Request::readTextLine, characters},
    {&Request::writeTextLine, characters},
    {&Request::readTextIntegers, integers},
    {&Request::writeTextIntegers, integers},
    {&Request::readTextReals, reals},
    {&Request::writeTextReals, reals},
    {&Request::fileExists, characters},
    {&Request::copyUnchanging, openFile},
    {&Request::insertEntry, openFile | header | offsets},
    {&Request::updateIndex, openFile},
    {&Request::rebuildIndex, openFile},
    {&Request::readAs, openFile | header | offsets},
    {&Request::readFromPrimaryAs, header | offsets},
    {&Request::copyCompressed, openFile},
    {&Request::setFormat, nothing},
    {&Request::writeCompressed, openFile | records | characters},
    {&Request::giveFile, offsets},
    {&Request::readCompressed, openFile | characters},
    {&Request::isNative, openFile},
    {&Request::readBlocked, openFile | records},
};

const Operation* findOperation(int request) {
    // Codes outside the table, such as -1 or 52, give null and never reach the index.
    return request >= 0 && request < static_cast<int>(std::size(operations)) ? &operations[request] : nullptr;
}

bool isComplete(const IO_header& header) {
    // Looks at the pointers, not at the texts behind them. The attribute array may be missing as
    // long as the header counts no attributes.
    return header.what && header.where && header.when && header.nattrb && header.nstrct && header.istrct &&
           header.blockfactor && (*header.nattrb <= 0 || header.attrbs);
}

int checkArguments(int request, const ErrorCallback& callback, const IO_header* header, const IO_data* data) {
    // Comes first because the later failures are reported through the callback.
    if (!callback)
        return IO_NO_CALLBACK;
    if (!data)
        return report(callback, IO_MEMORY_ERR, "iocntc: IO_data structure is null\n");
    const Operation* const operation = findOperation(request);
    // An unknown request passes with no needs, and iocnt then answers it with IO_UNKNOWN_REQUEST.
    const int needs = operation ? operation->needs : nothing;
    // The parameter hides the enumerator of the same name, hence the prefix. This test must stay
    // ahead of the next one, which dereferences the header.
    if (!header && needs & (Needs::header | records))
        return report(callback, IO_MEMORY_ERR, "iocntc: IO_header structure is null\n");
    if ((needs & Needs::header && !isComplete(*header)) ||
        (needs & records && (!header->nstrct || !header->istrct || !header->blockfactor)))
        return report(callback, IO_MEMORY_ERR, "iocntc: header input is wrong\n");
    if (needs & offsets && (!data->offsetarray || !data->numoffset))
        return report(callback, IO_MEMORY_ERR, "iocntc: offset array input is wrong\n");
    if (needs & names && (!data->stringarray || !data->numstring || !data->intrarray || !data->numintr))
        return report(callback, IO_MEMORY_ERR, "iocntc: stringarray or intrarray is wrong\n");
    const auto lacks = [&](int need, const void* array, const int32_t* count) {
        // An array needs its count too, since the methods read both; either one missing is
        // refused.
        return needs & need && !(array && count);
    };
    if (lacks(characters, data->chararray, data->numchar) || lacks(integers, data->intrarray, data->numintr) ||
        lacks(reals, data->realarray, data->numreal))
        return report(callback, IO_MEMORY_ERR, "iocntc: data array input is wrong\n");
    return IO_OK;
}

} // namespace

std::unique_ptr<IocntState> IocntState_new() {
    return std::make_unique<IocntState>();
}

int iocntc(int request, const ErrorCallback& callback, IO_header* header, IO_data* data) {
    // Callers of iocntc share this one set of files and its current selection. Whoever needs files
    // of his own makes a state with IocntState_new and uses iocntc_state.
    static IocntState state;
    return iocntc_state(request, callback, header, data, state);
}

int iocntc_state(int request, const ErrorCallback& callback, IO_header* header, IO_data* data, IocntState& state) {
    const int code = checkArguments(request, callback, header, data);
    return code ? code : iocnt(request, callback, header, data, state);
}

// Leaves the caller's records unchecked apart from what the single methods test, so direct callers
// must meet the needs in the table.
int iocnt(int request, const ErrorCallback& callback, IO_header* header, IO_data* data, IocntState& state) {
    const Operation* const operation = findOperation(request);
    if (!operation)
        return report(callback, IO_UNKNOWN_REQUEST, "iocnt: unknown request\n");
    // Covers both no selection and a selected file that isn't open.
    if (operation->needs & openFile && (!state.current || !state.current->file.stream))
        return report(callback, IO_NO_OPEN_FILE, "iocnt: request %d needs an open file\n", request);
    // The Request lives only for this call, so its references to the callback, the data and the
    // state can't outlast them. The outer parentheses are required, as a call binds tighter than
    // the member pointer operator.
    return (Request(callback, header, data, state).*operation->run)();
}

} // namespace solverfile
