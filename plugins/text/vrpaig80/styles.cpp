// Finds the one object that all equal styles share.
#include <algorithm>
#include <unordered_map>

#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {
namespace {

size_t mixed(std::initializer_list<size_t> values) {
  size_t hash = 0;
  for (size_t value : values) hash = (hash ^ value) * 0x9E3779B97F4A7C15u ^ hash >> 29;
  return hash;
}

// Styles that compare equal must hash equal, so a hash may leave things out: pitchAndFamily and
// charSet are absent, and tabs count only by their number. Styles that differ just there get the
// same hash, and operator== parts them.
struct StyleHash {
  size_t operator()(const CharacterStyle& s) const {
    // The four flags share one value, a bit each: bold with underline gives 1 | 4 = 5.
    return mixed({std::hash<std::string>()(s.face), size_t(s.halfPoints), size_t(s.textColour),
                  size_t(s.backColour), size_t(s.bold | s.italic << 1 | s.underline << 2 | s.strikeOut << 3),
                  size_t(s.characterSpacing)});
  }
  size_t operator()(const ParagraphStyle& s) const {
    return mixed({size_t(s.justification), size_t(s.leftIndent), size_t(s.rightIndent),
                  size_t(s.firstLineIndent), size_t(s.lineSpacing), size_t(s.exactSpacing), s.tabs.size()});
  }
};

const CharacterStyle& valueOf(const Style& style) {
  return style.look;
}
const ParagraphStyle& valueOf(const ParagraphStyle& style) {
  return style;
}

// Knows the styles that somebody still holds.
template <class Value, class Shared>
class StylePool {
 public:
  std::shared_ptr<const Shared> styleOf(const Value& value) {
    // A new value gets an empty entry here, whose lock() gives null, so the style is made below.
    std::weak_ptr<const Shared>& known = styles_[value];
    if (auto style = known.lock()) return style;
    // The map holds weak references only, so this deleter runs when the last holder lets go. The
    // entry must go before the style does, because the key to look for lies in the style itself.
    std::shared_ptr<const Shared> made(new Shared{value}, [this](const Shared* style) {
      styles_.erase(valueOf(*style));
      delete style;
    });
    known = made;
    return made;
  }

 private:
  std::unordered_map<Value, std::weak_ptr<const Shared>, StyleHash> styles_;
};

}  // namespace

// A field added to ParagraphStyle must be compared here too, or different formats would share one
// object.
bool operator==(const ParagraphStyle& a, const ParagraphStyle& b) {
  const auto sameTab = [](EngineTab x, EngineTab y) {
    return x.kind == y.kind && x.position == y.position;
  };
  return a.justification == b.justification && a.leftIndent == b.leftIndent &&
         a.rightIndent == b.rightIndent && a.firstLineIndent == b.firstLineIndent &&
         a.lineSpacing == b.lineSpacing && a.exactSpacing == b.exactSpacing &&
         std::ranges::equal(a.tabs, b.tabs, sameTab);
}

// The pools have no end, since texts may outlive them when the process stops.
StyleRef sharedStyle(const CharacterStyle& look) {
  static auto& pool = *new StylePool<CharacterStyle, Style>;
  return pool.styleOf(look);
}

ParagraphStyleRef sharedStyle(const ParagraphStyle& format) {
  static auto& pool = *new StylePool<ParagraphStyle, ParagraphStyle>;
  return pool.styleOf(format);
}

}  // namespace vr::textEngine
