/*
 * Brings numbers and texts down to the one virtual exchange of a Value and copies the result back
 * into the field, so that the same call stores and restores.
 */
#include "gtm_common/database/Object.h"

#include "gtm_common/support/Errors.h"

namespace gtm {

void Attributes::operator()(const std::string& key, int& number) {
    Value value(number);
    (*this)(key, value);
    number = value.integer().value_or(0);
}

void Attributes::operator()(const std::string& key, std::string& text) {
    Names texts{text};
    (*this)(key, texts);
    text = texts.empty() ? "" : texts[0];
}

void Attributes::operator()(const std::string& key, Names& texts) {
    Value value(texts);
    (*this)(key, value);
    // This is empty for a value of another kind, and a single text then becomes empty too.
    texts = value.strings();
}

void Attributes::refuse(const std::string& key) const {
    fail(GTM_U_INVALID_DATA, "gtmObject_restore", "The data set [\"%s\", \"%s\"] of the database is damaged.\n", key,
         owner_);
}

} // namespace gtm
