"""check_page.py PAGE: every picture of the page is there, and every link within it finds its anchor."""
import html.parser, os, sys, urllib.parse

ids, links, pictures = set(), [], []


class Page(html.parser.HTMLParser):
    def handle_starttag(self, tag, attributes):
        attributes = dict(attributes)
        ids.add(attributes.get("id"))
        if attributes.get("href", "").startswith("#"):
            links.append(attributes["href"][1:])
        if tag == "img":
            pictures.append(urllib.parse.unquote(attributes["src"]))


Page().feed(open(sys.argv[1], encoding="utf-8").read())
assert links and ids.issuperset(links), links
for picture in pictures:
    assert not os.path.isabs(picture) and os.path.isfile(os.path.join(os.path.dirname(sys.argv[1]), picture)), picture
print(len(pictures))
