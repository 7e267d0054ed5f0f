#include "zaqparser/api/LintowObject.h"

#include "zaqparser/ZaqParser.h"
#include "zaqparser/ZaqValues.h"
#include "zaqparser/ZaqWriter.h"

using namespace zaqapilt;

namespace {

SV* newValue(pTHX_ const std::string& text) {
    return newText(aTHX_ text);
}

SV* newValue(pTHX_ int number) {
    return newSViv(number);
}

// An array that Perl releases with the statement.
AV* newResults(pTHX) {
    return (AV*)sv_2mortal((SV*)newAV());
}

void replaceItems(pTHX_ AV* array, AV* results) {
    av_clear(array);
    for (SSize_t i = 0; i <= av_len(results); ++i)
        av_push(array, SvREFCNT_inc(*av_fetch(results, i, 0)));
}

// Runs an operation that fills a list, and puts the list into the script's array.
template <class Item, class Operation>
SV* runForList(pTHX_ AV* array, Operation operation) {
    AV* results = newResults(aTHX);
    SV* error = run(aTHX_ [&] {
        std::vector<Item> items;
        Error error = operation(items);
        for (const Item& item : items)
            av_push(results, newValue(aTHX_ item));
        return error;
    });
    replaceItems(aTHX_ array, results);
    return error;
}

Texts linesOf(pTHX_ AV* data) {
    Texts lines;
    for (SSize_t i = 0; i <= av_len(data); ++i) {
        SV** line = av_fetch(data, i, 0);
        if (!line)
            throw std::runtime_error("Undefined element in array or fetch error");
        STRLEN length;
        const char* bytes = SvPV(*line, length);
        lines.emplace_back(bytes, length);
    }
    return lines;
}

// The handler is owned: it may take itself out of where it is kept.
void callHandler(pTHX_ SV* handler, std::initializer_list<SV*> arguments, I32 context) {
    callScript(aTHX_ [&] {
        dSP;
        sv_2mortal(handler);
        PUSHMARK(SP);
        for (SV* argument : arguments)
            XPUSHs(sv_2mortal(argument));
        PUTBACK;
        call_sv(handler, context | G_DISCARD | G_EVAL);
    });
}

void callChangeHandlers(LiteApiRecord& record, const std::string& path, Change change, const std::string* now,
                        const std::string* old) {
    dTHX;
    const auto text = [&](const std::string* value) { return value ? newText(aTHX_ Text(*value)) : newSV(0); };
    for (SSize_t i = 0; i <= av_len(record.changeHandlers); ++i) {
        SV** handler = av_fetch(record.changeHandlers, i, 0);
        if (!handler)
            throw std::runtime_error("missing array elt in change handlers");
        callHandler(aTHX_ SvREFCNT_inc(*handler),
                    {newText(aTHX_ path), newSViv(static_cast<int>(change)), text(now), text(old)}, G_VOID);
    }
}

bool callActionHandler(LiteApiRecord& record, const std::string& action, const Texts& arguments) {
    dTHX;
    callHandler(aTHX_ SvREFCNT_inc(record.actionHandler),
                {newText(aTHX_ action), newText(aTHX_ arguments.empty() ? Text() : Text(arguments.front()))}, G_SCALAR);
    return true;
}

HV* newHash(std::initializer_list<std::pair<const char*, SV*>> entries) {
    dTHX;
    HV* hash = newHV();
    for (const auto& [key, value] : entries)
        hv_store(hash, key, static_cast<I32>(strlen(key)), value, 0);
    return hash;
}

SV* newReference(SV* owned) {
    dTHX;
    return newRV_noinc(owned);
}

SV* newChild(pTHX_ const zaqChildInfo& child) {
    return newReference((SV*)newHash({{"name", newText(aTHX_ child.name)},
                                      {"className", newText(aTHX_ child.className)},
                                      {"type", newText(aTHX_ child.type)}}));
}

SV* newGroup(pTHX_ const zaqGroupInfo& group) {
    AV* indices = newAV();
    for (const int index : group.indices)
        av_push(indices, newSViv(index));
    return newReference((SV*)newHash({{"className", newText(aTHX_ group.className)},
                                      {"type", newText(aTHX_ group.type)},
                                      {"indices", newReference((SV*)indices)},
                                      {"count", newSVuv(group.indices.size())}}));
}

} // namespace

MODULE = Lintow  PACKAGE = Lintow

SV *
NEW()
  CODE:
    {
        auto* record = new LiteApiRecord{zaqNewHandle().release(), true, newAV(), nullptr};
        zaqAddChangeHandler(*record->handle, [record](const std::string& path, Change change, const std::string* now,
                                                      const std::string* old) {
            callChangeHandlers(*record, path, change, now, old);
        });
        RETVAL = newLintowObject(aTHX_ record);
    }
  OUTPUT:
    RETVAL

void
DESTROY(self)
    SV * self
  CODE:
    {
        auto* record = INT2PTR(LiteApiRecord*, SvIV(SvRV(self)));
        if (!record)
            return;
        sv_setiv(SvRV(self), 0); // a script may call this itself, and Perl then calls it again
        if (record->ownsHandle)
            delete record->handle;
        SvREFCNT_dec((SV*)record->changeHandlers);
        SvREFCNT_dec(record->actionHandler);
        delete record;
    }

SV *
getObjectZAQ(self, path, array, includeLibrary)
    LiteApiRecord * self
    Text path
    AV * array
    int includeLibrary
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& lines) {
        return getObjectZAQH(*self->handle, path, lines, includeLibrary != 0);
    });
  OUTPUT:
    RETVAL

SV *
getFormattedZAQ(self, path, lineLength, array)
    LiteApiRecord * self
    Text path
    unsigned lineLength
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& lines) {
        return getFormattedZAQ(*self->handle, path, lineLength, lines);
    });
  OUTPUT:
    RETVAL

SV *
getChildObjectList(self, path, array)
    LiteApiRecord * self
    Text path
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& names) {
        return getChildObjectList(*self->handle, path, true, false, names);
    });
  OUTPUT:
    RETVAL

SV *
getChildParamList(self, path, array)
    LiteApiRecord * self
    Text path
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& names) {
        return getChildObjectList(*self->handle, path, false, true, names);
    });
  OUTPUT:
    RETVAL

SV *
getObjectsByName(self, name, array)
    LiteApiRecord * self
    Text name
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& paths) {
        return getObjectsByNameH(*self->handle, name, paths);
    });
  OUTPUT:
    RETVAL

SV *
getObjectsByType(self, type, array)
    LiteApiRecord * self
    Text type
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& paths) {
        return getObjectsByTypeH(*self->handle, type, paths);
    });
  OUTPUT:
    RETVAL

int
isLibrary(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = isLibrary(*self->handle, path);
  OUTPUT:
    RETVAL

int
isValid(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = isValid(*self->handle, path);
  OUTPUT:
    RETVAL

SV *
setValid(self, path, valid)
    LiteApiRecord * self
    Text path
    int valid
  CODE:
    RETVAL = run(aTHX_ [&] { return setValid(*self->handle, path, valid); });
  OUTPUT:
    RETVAL

SV *
setValidEx(self, path, valid, propagate)
    LiteApiRecord * self
    Text path
    int valid
    int propagate
  CODE:
    RETVAL = run(aTHX_ [&] { return setValidEx(*self->handle, path, valid, propagate != 0); });
  OUTPUT:
    RETVAL

int
getValidationLevel(self)
    LiteApiRecord * self
  CODE:
    RETVAL = self->handle->validationLevel;
  OUTPUT:
    RETVAL

SV *
setValidationLevel(self, value)
    LiteApiRecord * self
    int value
  CODE:
    self->handle->validationLevel = value;
    RETVAL = newSV(0);
  OUTPUT:
    RETVAL

int
isObject(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = isObject(*self->handle, path);
  OUTPUT:
    RETVAL

int
havePath(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = havePath(*self->handle, path);
  OUTPUT:
    RETVAL

SV *
registerActionHandler(self, handler)
    LiteApiRecord * self
    SV * handler
  CODE:
    SvREFCNT_dec(self->actionHandler);
    self->actionHandler = newSVsv(handler);
    zaqSetDefaultActionHandler(*self->handle, [self](const std::string& action, const Texts& arguments) {
        return callActionHandler(*self, action, arguments);
    });
    RETVAL = newSV(0);
  OUTPUT:
    RETVAL

SV *
invokeAction(self, action, args)
    LiteApiRecord * self
    Text action
    Text args
  CODE:
    RETVAL = run(aTHX_ [&] { return zaqInvokeAction(*self->handle, std::string(action), {std::string(args)}); });
  OUTPUT:
    RETVAL

SV *
createObject(self, path, isLibrary)
    LiteApiRecord * self
    Text path
    int isLibrary
  CODE:
    RETVAL = run(aTHX_ [&] { return zaqCreateObject(*self->handle, path, isLibrary != 0); });
  OUTPUT:
    RETVAL

SV *
createParam(self, path, value)
    LiteApiRecord * self
    Text path
    Text value
  CODE:
    RETVAL = run(aTHX_ [&] { return zaqCreateParam(*self->handle, path, value); });
  OUTPUT:
    RETVAL

SV *
deleteObj(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return deleteObjH(*self->handle, path); });
  OUTPUT:
    RETVAL

SV *
deleteParam(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return deleteParamH(*self->handle, path); });
  OUTPUT:
    RETVAL

SV *
getStringValue(self, path, value)
    LiteApiRecord * self
    Text path
    Scalar value
  CODE:
    {
        SV* found = nullptr;
        RETVAL = run(aTHX_ [&] {
            std::optional<std::string> text;
            Error error = getStringValue(*self->handle, path, text);
            if (text)
                found = sv_2mortal(newText(aTHX_ text.value()));
            return error;
        });
        if (found)
            sv_setsv_mg(value, found);
    }
  OUTPUT:
    RETVAL

SV *
setStringValue(self, path, value)
    LiteApiRecord * self
    Text path
    Text value
  CODE:
    RETVAL = run(aTHX_ [&] { return setStringValue(*self->handle, path, value); });
  OUTPUT:
    RETVAL

SV *
getStringList(self, path, array)
    LiteApiRecord * self
    Text path
    AV * array
  CODE:
    RETVAL = runForList<std::string>(aTHX_ array, [&](Texts& values) {
        return getStringList(*self->handle, path, values);
    });
  OUTPUT:
    RETVAL

SV *
getIntegerValue(self, path, value)
    LiteApiRecord * self
    Text path
    Scalar value
  CODE:
    {
        int number = -1;
        RETVAL = run(aTHX_ [&] { return getIntegerValue(*self->handle, path, number); });
        sv_setiv_mg(value, number);
    }
  OUTPUT:
    RETVAL

SV *
getIntegerList(self, path, array)
    LiteApiRecord * self
    Text path
    AV * array
  CODE:
    RETVAL = runForList<int>(aTHX_ array, [&](std::vector<int>& values) {
        return getIntegerList(*self->handle, path, values);
    });
  OUTPUT:
    RETVAL

SV *
getLogicalValue(self, path, value)
    LiteApiRecord * self
    Text path
    Scalar value
  CODE:
    {
        int number = -1;
        RETVAL = run(aTHX_ [&] { return getLogicalValue(*self->handle, path, number); });
        sv_setiv_mg(value, number);
    }
  OUTPUT:
    RETVAL

SV *
getLogicalList(self, path, array)
    LiteApiRecord * self
    Text path
    AV * array
  CODE:
    RETVAL = runForList<int>(aTHX_ array, [&](std::vector<int>& values) {
        return getLogicalList(*self->handle, path, values);
    });
  OUTPUT:
    RETVAL

SV *
getCurrentPath(self)
    LiteApiRecord * self
  CODE:
    RETVAL = newText(aTHX_ getCurrentPath(*self->handle));
  OUTPUT:
    RETVAL

SV *
popPath(self)
    LiteApiRecord * self
  CODE:
    popPath(*self->handle);
    RETVAL = newSV(0);
  OUTPUT:
    RETVAL

SV *
pushPath(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return pushPath(*self->handle, path); });
  OUTPUT:
    RETVAL

SV *
changePath(self, path)
    LiteApiRecord * self
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return changePath(*self->handle, path); });
  OUTPUT:
    RETVAL

SV *
loadZAQLine(self, line, isLibrary)
    LiteApiRecord * self
    Text line
    int isLibrary
  CODE:
    RETVAL = run(aTHX_ [&] { return parseZAQLineH(*self->handle, line, isLibrary ? libraryNode : 0u); });
  OUTPUT:
    RETVAL

int
getZAQState(self)
    LiteApiRecord * self
  CODE:
    RETVAL = getZAQStateH(*self->handle);
  OUTPUT:
    RETVAL

void
setZAQState(self, level)
    LiteApiRecord * self
    int level
  CODE:
    setZAQState(*self->handle, level);

SV *
loadZAQData(self, data)
    LiteApiRecord * self
    AV * data
  CODE:
    RETVAL = run(aTHX_ [&] { return loadZAQData(*self->handle, linesOf(aTHX_ data)); });
  OUTPUT:
    RETVAL

SV *
loadLibraryData(self, data)
    LiteApiRecord * self
    AV * data
  CODE:
    RETVAL = run(aTHX_ [&] { return loadLibraryData(*self->handle, linesOf(aTHX_ data)); });
  OUTPUT:
    RETVAL

SV *
loadZAQFile(self, file)
    LiteApiRecord * self
    Text file
  CODE:
    RETVAL = run(aTHX_ [&] { return loadZAQFile(*self->handle, std::string(file)); });
  OUTPUT:
    RETVAL

SV *
readLibraries(self)
    LiteApiRecord * self
  CODE:
    RETVAL = run(aTHX_ [&] { return readLibraries(*self->handle); });
  OUTPUT:
    RETVAL

SV *
readNamedLibraries(self, libList, defDir)
    LiteApiRecord * self
    Text libList
    Text defDir
  CODE:
    RETVAL = run(aTHX_ [&] { return readNamedLibraries(*self->handle, libList, std::string(defDir)); });
  OUTPUT:
    RETVAL

SV *
getChildList(self, path, childInfo, groupInfo)
    LiteApiRecord * self
    Text path
    Scalar childInfo
    Scalar groupInfo
  CODE:
    {
        AV* children = newResults(aTHX);
        AV* groups = newResults(aTHX);
        RETVAL = run(aTHX_ [&] {
            std::vector<zaqChildInfo> foundChildren;
            std::vector<zaqGroupInfo> foundGroups;
            Error error = getChildList(*self->handle, path, foundChildren, foundGroups);
            for (const zaqChildInfo& child : foundChildren)
                av_push(children, newChild(aTHX_ child));
            for (const zaqGroupInfo& group : foundGroups)
                av_push(groups, newGroup(aTHX_ group));
            return error;
        });
        sv_setsv_mg(childInfo, sv_2mortal(newRV_inc((SV*)children)));
        sv_setsv_mg(groupInfo, sv_2mortal(newRV_inc((SV*)groups)));
    }
  OUTPUT:
    RETVAL

void
addChangeHandler(self, rsub)
    LiteApiRecord * self
    SV * rsub
  CODE:
    av_push(self->changeHandlers, newSVsv(rsub));

void
clearChangeHandlers(self)
    LiteApiRecord * self
  CODE:
    av_clear(self->changeHandlers);

void
cleanPath(path)
    SV * path
  CODE:
    {
        STRLEN length;
        const char* bytes = SvPV(path, length);
        SV* cleaned = nullptr;
        SvREFCNT_dec(run(aTHX_ [&] {
            std::string text(bytes, length);
            cleanPath(text);
            cleaned = sv_2mortal(newText(aTHX_ text));
            return Error();
        }));
        sv_setsv_mg(path, cleaned);
    }
