#pragma once

namespace yol {

// What a text stored in the command language is read back for.
enum ZAQSafeConversionOptions {
    plainText = 0,   // exactly the text that was stored
    singleLine = 1,  // one line of a text document: line breaks and "&nbsp;" become blanks
    htmlBody = 2,    // HTML with the harmless markup that the text holds; line breaks become <br>
    htmlEscaped = 3, // HTML that shows the text as it is: titles, captions, attributes
};

} // namespace yol
