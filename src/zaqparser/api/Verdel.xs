#include "zaqparser/api/LintowObject.h"

using namespace zaqapilt;

namespace {

// Runs a call of Perl code; the text of its error comes back.
template <class Call>
Error errorOf(pTHX_ Call call) {
    try {
        callScript(aTHX_ call);
        return {};
    } catch (const PerlError& died) {
        SV* error = sv_2mortal(died.error);
        return SvPV_nolen(error);
    }
}

Error evaluate(pTHX_ const char* code) {
    return errorOf(aTHX_ [&] { eval_pv(code, FALSE); });
}

// Calls a method in scalar context. The result is owned.
Error callMethod(pTHX_ SV* invocant, const char* method, std::initializer_list<SV*> arguments, SV*& result) {
    return errorOf(aTHX_ [&] {
        dSP;
        PUSHMARK(SP);
        XPUSHs(invocant);
        for (SV* argument : arguments)
            XPUSHs(sv_2mortal(argument));
        PUTBACK;
        call_method(method, G_SCALAR | G_EVAL);
        SPAGAIN;
        result = newSVsv(POPs);
        PUTBACK;
    });
}

// The validator of a handle lives as long as the handle.
Error initValidationData(pTHX_ zaqHandle& handle) {
    if (handle.clientData)
        return {};
    if (const Error error = evaluate(aTHX_ "require ZAQ::Validate;"))
        return "validateZAQDataLTH: Internal error: " + *error;
    if (const Error error = evaluate(aTHX_ "require Lintow;"))
        return "validateZAQDataLTH: Internal error: " + *error;
    SV* text = newLintowObject(aTHX_ new LiteApiRecord{&handle, false, newAV(), nullptr});
    SV* validator = nullptr;
    if (const Error error = callMethod(aTHX_ sv_2mortal(newSVpvs("ZAQ::Validate")), "new", {text}, validator)) {
        SvREFCNT_dec(validator);
        return "validateZAQDataLTH: Internal error creating validator: " + *error;
    }
    if (!SvOK(validator)) {
        SvREFCNT_dec(validator);
        return "validateZAQDataLTH: Error creating new validator object";
    }
    handle.clientData = std::shared_ptr<void>(validator, [](void* owned) {
        dTHX;
        SvREFCNT_dec((SV*)owned);
    });
    return {};
}

// What the validator says about it: none when it is content.
Error callValidationMethod(pTHX_ zaqHandle& handle, const char* method, std::string_view argument) {
    if (Error error = initValidationData(aTHX_ handle))
        return error;
    SV* result = nullptr;
    const Error error = callMethod(aTHX_ (SV*)handle.clientData.get(), method, {newText(aTHX_ argument)}, result);
    sv_2mortal(result);
    if (error)
        return zaqSetError(handle, "validateZAQDataLTH: Internal error calling " + std::string(method) + ": " + *error);
    if (!SvOK(result))
        return {};
    STRLEN length;
    const char* bytes = SvPV(result, length);
    return length > 0 ? zaqSetError(handle, std::string(bytes, length)) : Error();
}

bool isWhollyValid(const zaqNode& node) {
    return (node.flags & validNode) && (node.flags & validSubtree);
}

// Validates what lacks its marks, from the node down. The validator may change the tree, so nodes are looked up anew.
std::string zaqValidationDriver(pTHX_ zaqHandle& handle, const std::string& path) {
    zaqNode* node = findNode(handle, path);
    if (path == "/RULES") {
        node->flags |= validNode | validSubtree;
        return {};
    }
    std::string messages;
    if (!(node->flags & validNode)) {
        if (const Error message = callValidationMethod(aTHX_ handle, "validateObject", path))
            messages = *message + (message->ends_with('\n') ? "" : "\n");
        node = findNode(handle, path);
    }
    if (!node || node->flags & validSubtree)
        return messages;

    Texts children;
    for (const zaqNode& child : node->children)
        children.push_back(makeChildPath(path, child));
    bool isComplete = true;
    for (const std::string& each : children) {
        const zaqNode* child = findNode(handle, each);
        if (child && child->kind != Kind::parameter && !isWhollyValid(*child)) {
            messages += zaqValidationDriver(aTHX_ handle, each);
            child = findNode(handle, each);
        }
        isComplete = isComplete && (!child || isWhollyValid(*child));
    }
    node = findNode(handle, path);
    if (node && isComplete)
        node->flags |= validSubtree;
    return messages;
}

Error validateZAQData(pTHX_ zaqHandle& handle, std::string_view path) {
    if (Error error = initValidationData(aTHX_ handle))
        return error;
    if (!findNode(handle, path))
        return "validateZAQData: path does not exist\n";
    std::string messages = zaqValidationDriver(aTHX_ handle, std::string(path));
    return messages.empty() ? Error() : zaqSetError(handle, std::move(messages));
}

} // namespace

MODULE = Verdel  PACKAGE = Verdel

SV *
validateObject(liteApi, path)
    LiteApiRecord * liteApi
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return validateZAQData(aTHX_ *liteApi->handle, path); });
  OUTPUT:
    RETVAL

SV *
validateParam(liteApi, path)
    LiteApiRecord * liteApi
    Text path
  CODE:
    RETVAL = run(aTHX_ [&] { return callValidationMethod(aTHX_ *liteApi->handle, "validateParam", path); });
  OUTPUT:
    RETVAL

SV *
setUnitsChecking(self, value)
    LiteApiRecord * self
    int value
  CODE:
    RETVAL = run(aTHX_ [&] {
        return callValidationMethod(aTHX_ *self->handle, "setUnitsChecking", std::to_string(value));
    });
  OUTPUT:
    RETVAL

SV *
setBoundsChecking(self, value)
    LiteApiRecord * self
    int value
  CODE:
    RETVAL = run(aTHX_ [&] {
        return callValidationMethod(aTHX_ *self->handle, "setBoundsChecking", std::to_string(value));
    });
  OUTPUT:
    RETVAL
