#pragma once

#include <string>
#include <string_view>

namespace yol {

// The text as HTML that shows each of its characters; fits into attribute values and XML too.
std::string escapedHtml(std::string_view text);

// HTML reduced to what a text of a report may hold: formatting, lists, tables, pictures, links to web pages and within
// the page. Scripts, event attributes and other tags of web pages are left out; line breaks become <br>. What is no
// markup, such as "<inlet to outlet>", is text.
std::string harmlessHtml(std::string_view html);

} // namespace yol
