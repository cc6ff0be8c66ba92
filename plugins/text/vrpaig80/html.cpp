// Reads HTML. libxml2 tells where elements begin and end, and we keep no tree. It is given no file to load.
//
// What elements mean is a table (html_elements.cpp). Blanks are joined. A block begins a paragraph, but only
// when there is text for it.
#include <libxml/HTMLparser.h>

#include <algorithm>
#include <climits>
#include <exception>

#include "platform/base/text.h"
#include "platform/system/names.h"
#include "plugins/text/vrpaig80/html_elements.h"
#include "plugins/text/vrpaig80/html_values.h"

namespace vr::textEngine {
namespace {

// Reading ends where more elements lie in each other: libxml2 looks through all of them at many tags.
constexpr size_t kMostElements = 4096;
constexpr int32_t kListMarkWidth = 300;  // twips; the room for "1." or a bullet before an item

constexpr bool isHtmlBlank(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r' && c != '\v');
}

// ---- Reading

class HtmlReader {
 public:
  explicit HtmlReader(const CharacterStyle& look) : levels_{{InheritedLook(look), InheritedFormat({})}} {
    levels_[0].normalSize = look.halfPoints;
    levels_.reserve(16);
  }
  void begin(std::string_view name, const xmlChar** attributes);
  void end();
  void take(std::string_view text);
  Piece finish();
  bool isTooDeep() const { return levels_.size() > kMostElements; }

 private:
  HtmlLevel& level() { return levels_.back(); }
  void beginItem();
  void wantParagraph();  // A block begins or ends here.
  void endParagraph();
  void append(std::string_view);
  void appendTyped(std::string_view);
  void dropBlank();

  std::vector<HtmlLevel> levels_;
  ImportedText text_;
  bool isFresh_ = true;  // Nothing stands behind the last break, cell or mark.
  bool wantsParagraph_ = false;
  bool endsInBlank_ = false;
  std::string joined_;  // only kept for its memory
};

void HtmlReader::begin(std::string_view name, const xmlChar** attributes) {
  levels_.push_back(HtmlLevel(level()));
  HtmlLevel& now = level();
  enterElement(now, name, reinterpret_cast<const char* const*>(attributes));
  if (now.stands == Stands::AsList) now.list = levels_.size() - 1;
  // The cells of a row are one paragraph here, so none of them can have a format of its own.
  if (now.stands == Stands::AsCell) now.isInCell = true;
  if (now.isInCell) now.format = levels_[levels_.size() - 2].format;
  if (now.isHidden) return;

  switch (now.stands) {
    case Stands::AsBreak:
      if (wantsParagraph_) endParagraph();
      if (text_.isAtStart()) text_.setFormat(now.look, now.format);
      endParagraph();
      break;
    case Stands::AsItem: beginItem(); break;
    case Stands::AsCell:
      if (wantsParagraph_) endParagraph();
      break;
    case Stands::AsRow: wantsParagraph_ = !text_.isAtStart(); break;
    case Stands::AsBlock:
    case Stands::AsList: wantParagraph(); break;
    default: break;
  }
}

// An item or a row ends its paragraph also when it has only a mark or tabs, a block only when it has text.
void HtmlReader::end() {
  if (levels_.size() < 2) return;
  if (!level().isHidden) switch (level().stands) {
      case Stands::AsCell:
        wantsParagraph_ = false;
        dropBlank();
        append("\t");
        isFresh_ = true;
        break;
      case Stands::AsItem:
      case Stands::AsRow: wantsParagraph_ = !text_.isAtStart(); break;
      case Stands::AsBlock:
      case Stands::AsList: wantParagraph(); break;
      default: break;
    }
  levels_.pop_back();
}

void HtmlReader::beginItem() {
  wantsParagraph_ = !text_.isAtStart();
  HtmlLevel& list = levels_[level().list];
  const std::string mark = level().isNumbered ? std::to_string(list.nextNumber) + "." : "\u2022";
  if (list.nextNumber < INT32_MAX) ++list.nextNumber;
  const InheritedFormat inner = level().format;
  if (!level().isInCell) {
    ParagraphStyle& format = level().format.change();
    format.firstLineIndent = -kListMarkWidth;
    format.tabs = {{EngineTabKind::Left, format.leftIndent}};
  }
  append(mark + "\t");
  level().format = inner;  // Further paragraphs of the item begin where its text does.
  isFresh_ = true;
}

void HtmlReader::wantParagraph() {
  if (!isFresh_) wantsParagraph_ = true;
}

void HtmlReader::endParagraph() {
  dropBlank();
  text_.endParagraph();
  isFresh_ = true;
  wantsParagraph_ = false;
}

void HtmlReader::dropBlank() {
  if (std::exchange(endsInBlank_, false)) text_.dropLastByte();
}

void HtmlReader::append(std::string_view text) {
  if (wantsParagraph_) endParagraph();
  text_.append(text, level().look, level().format);
  isFresh_ = endsInBlank_ = false;
}

void HtmlReader::take(std::string_view text) {
  if (level().isHidden) return;
  if (level().keepsBlanks) return appendTyped(text);
  joined_.resize(text.size());
  auto end = joined_.begin();
  bool dropsBlanks = isFresh_ || wantsParagraph_ || endsInBlank_;
  for (const char c : text) {
    const bool isBlank = isHtmlBlank(c);
    if (!isBlank || !dropsBlanks) *end++ = isBlank ? ' ' : c;
    dropsBlanks = isBlank;
  }
  joined_.erase(end, joined_.end());
  if (joined_.empty()) return;
  append(joined_);
  endsInBlank_ = joined_.back() == ' ';
}

void HtmlReader::appendTyped(std::string_view text) {
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    if (end) append(text.substr(0, end));
    if (end == text.size()) return;
    if (wantsParagraph_) endParagraph();
    if (text_.isAtStart()) text_.setFormat(level().look, level().format);
    endParagraph();
    text.remove_prefix(end + 1);
  }
}

Piece HtmlReader::finish() {
  dropBlank();
  return text_.finish(levels_[0].look, levels_[0].format);
}

// ---- libxml2. No exception may cross its code.

struct HtmlParse {
  htmlParserCtxtPtr context;
  HtmlReader reader;
  std::exception_ptr failure;
};

template <class Action>
void heard(void* data, Action action) {
  HtmlParse& parse = *static_cast<HtmlParse*>(data);
  if (parse.failure) return;
  try {
    action(parse.reader);
  } catch (...) {
    parse.failure = std::current_exception();
  }
  if (parse.failure || parse.reader.isTooDeep()) xmlStopParser(parse.context);
}

void hearBegin(void* data, const xmlChar* name, const xmlChar** attributes) {
  heard(data, [=](HtmlReader& r) { r.begin(reinterpret_cast<const char*>(name), attributes); });
}
void hearEnd(void* data, const xmlChar*) {
  heard(data, [](HtmlReader& r) { r.end(); });
}
void hearText(void* data, const xmlChar* text, int size) {
  heard(data, [=](HtmlReader& r) { r.take({reinterpret_cast<const char*>(text), size_t(size)}); });
}

// Word processors mark parts for other programs by "<![if !supportLists]>" and "<![endif]>", which browsers
// take for comments. Within a comment such a mark ends with the comment.
std::string withoutConditions(std::string_view html) {
  constexpr std::string_view kMark = "<![";
  std::string kept;
  for (size_t at; (at = html.find(kMark)) != html.npos;) {
    const size_t end = html.find_first_of("<>", at + kMark.size());
    const bool isMark = end != html.npos && html[end] == '>' && html[end - 1] == ']';
    kept += html.substr(0, isMark ? at : at + kMark.size());
    html.remove_prefix(isMark ? end + 1 : at + kMark.size());
  }
  return kept.append(html);
}

bool isWholeDocument(std::string_view html) {
  for (size_t at = 0; (at = html.find('<', at)) != html.npos;) {
    const std::string_view name = html.substr(++at, 4);
    if (equalNames(name, "html") || equalNames(name, "body")) return true;
  }
  return false;
}

}  // namespace

Piece readHtml(std::string_view html, const CharacterStyle& look) {
  std::string converted;
  if (!isValidText(html)) html = converted = textOfHtmlFile(html);
  dropBeginning(html, kByteOrderMark);
  if (html.find("<![") != html.npos) html = converted = withoutConditions(html);
  if (html.empty()) return HtmlReader(look).finish();
  // Without a body, libxml2 begins a paragraph wherever text follows an element.
  if (!isWholeDocument(html)) html = converted = "<body>" + std::string(html);

  const int size = int(std::min<size_t>(html.size(), INT_MAX));
  const std::unique_ptr<htmlParserCtxt, void (*)(htmlParserCtxtPtr)> context(
      htmlCreateMemoryParserCtxt(html.data(), size), htmlFreeParserCtxt);
  if (!context) throw std::bad_alloc();
  // Without these two settings libxml2 would look for the encoding, or convert UTF-8 to itself.
  context->charset = XML_CHAR_ENCODING_UTF8;
  context->encoding = xmlStrdup(BAD_CAST "UTF-8");
  HtmlParse parse{context.get(), HtmlReader(look), nullptr};
  *context->sax = {};
  context->sax->startElement = hearBegin;
  context->sax->endElement = hearEnd;
  context->sax->characters = context->sax->ignorableWhitespace = hearText;
  context->userData = &parse;
  constexpr int kOptions = HTML_PARSE_NONET | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING |
                           HTML_PARSE_NOIMPLIED | HTML_PARSE_IGNORE_ENC;
  htmlCtxtUseOptions(context.get(), kOptions);
  htmlParseDocument(context.get());
  if (parse.failure) std::rethrow_exception(parse.failure);
  return parse.reader.finish();
}

}  // namespace vr::textEngine
