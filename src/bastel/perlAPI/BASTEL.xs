#include "bastel/perlAPI/QueryContext.h"
#include "zaqparser/api/PerlSupport.h"

using bastel::QueryContext;

namespace {

// Null once DESTROY ran. No C++ object may live when this is called: Perl leaves by a jump.
QueryContext* contextOf(pTHX_ SV* object, const char* function) {
    if (!SvROK(object) || !sv_derived_from(object, "BASTEL"))
        Perl_croak(aTHX_ "%s: %s is not of type %s", function, "context", "BASTEL");
    return INT2PTR(QueryContext*, SvIV(SvRV(object)));
}

QueryContext* initialiseFromFile(Text fileName) {
    std::string reason;
    try {
        return new QueryContext(std::string(fileName));
    } catch (const yol::Error& error) {
        reason = error.getMessage();
    } catch (const std::exception& error) {
        reason = error.what();
    }
    while (reason.ends_with('\n'))
        reason.pop_back();
    std::fprintf(stderr, "BASTEL::initialiseFromFile(): Couldn't initialise bastel context: %.*s: %s\n",
                 static_cast<int>(fileName.size()), fileName.data(), reason.c_str());
    return nullptr;
}

SV* whereInformation(pTHX_ const QueryContext& context, Text name) {
    try {
        const QueryContext::WhereInformation where = context.getPhysicsWhereInformation(name);
        HV* hash = newHV();
        hv_stores(hash, "physicsType", newText(aTHX_ where.type));
        hv_stores(hash, "physicsIndex", newSViv(where.index));
        hv_stores(hash, "zoneId0", newSViv(where.zones[0]));
        hv_stores(hash, "zoneId1", newSViv(where.zones[1]));
        return newRV_noinc((SV*)hash);
    } catch (const bastel::QueryError&) { // no such object
        return newSV(0);
    }
}

} // namespace

MODULE = BASTEL  PACKAGE = BASTEL

SV *
new(filename)
    Text filename
  CODE:
    {
        QueryContext* context = initialiseFromFile(filename);
        RETVAL = context ? sv_setref_pv(newSV(0), "BASTEL", context) : newSV(0);
    }
  OUTPUT:
    RETVAL

void
DESTROY(context)
    SV * context
  CODE:
    {
        if (!SvROK(context))
            Perl_croak(aTHX_ "%s: %s is not a reference", "BASTEL::DESTROY", "context");
        delete contextOf(aTHX_ context, "BASTEL::DESTROY");
        sv_setiv(SvRV(context), 0); // a script may call this itself, and Perl then calls it again
    }

SV *
getNumberOfPrimitives(context)
    QueryContext * context
  CODE:
    RETVAL = context ? newSViv(context->getNumberOfPrimitives()) : newSV(0);
  OUTPUT:
    RETVAL

SV *
getPhysicsWhereInformation(context, name)
    QueryContext * context
    Text name
  CODE:
    RETVAL = context ? whereInformation(aTHX_ *context, name) : newSV(0);
  OUTPUT:
    RETVAL
