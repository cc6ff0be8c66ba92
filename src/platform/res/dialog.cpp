// Reads a dialog: its controls, and from the way in which they are written the rules by which they share its
// room.
#include <algorithm>

#include "platform/res/arrange.h"
#include "platform/res/reader.h"

namespace vr {
namespace {

constexpr int kDeepest = 40;
constexpr size_t kMostControls = 1000;
// These and the sizes of kKinds are in dialog units.
constexpr int kIndent = 12;
constexpr Size kPictureButton{14, 14};
constexpr Size kBorderRoom{6, 4};
constexpr int kNumberWidth = 30;
constexpr int kLaterText = 30;  // a text that the program fills in
constexpr Rect kDialogMargins{7, 7, 7, 7};

struct Kind {
  std::string_view word;
  ControlKind kind;
  Size least;
  Size textRoom;  // {-1, -1}: its text is not shown, or may be cut
  Across across;
  bool growsDown = false;
  Rect margins;  // a frame's
  uint32_t style = 0;
};
constexpr Size kNoText{-1, -1};
constexpr Kind kKinds[] = {
    {"text", ControlKind::Text, {4, 8}, {0, 0}, Across::Take},
    {"edit", ControlKind::Edit, {40, 14}, kNoText, Across::Grow},
    {"button", ControlKind::Button, {50, 14}, {10, 6}, Across::Button},
    {"check", ControlKind::Check, {10, 10}, {13, 2}, Across::Take},
    {"radio", ControlKind::Radio, {10, 10}, {13, 2}, Across::Take},
    {"group", ControlKind::Group, {20, 20}, {16, 0}, Across::Grow, false, {6, 13, 6, 5}},
    {"list", ControlKind::List, {60, 30}, kNoText, Across::Grow, true},
    {"combo", ControlKind::Combo, {40, 14}, kNoText, Across::Grow},
    {"droplist", ControlKind::DropList, {40, 14}, kNoText, Across::Grow},
    {"spin", ControlKind::Spin, {10, 14}, kNoText, Across::Keep},
    {"tree", ControlKind::Tree, {80, 50}, kNoText, Across::Grow, true},
    {"table", ControlKind::Table, {100, 50}, kNoText, Across::Grow, true},
    {"tab", ControlKind::Tab, {100, 40}, kNoText, Across::Grow, true, {5, 18, 5, 5}},
    {"slider", ControlKind::Slider, {60, 15}, kNoText, Across::Grow},
    {"progress", ControlKind::Progress, {60, 10}, kNoText, Across::Grow},
    {"picture", ControlKind::Picture, {20, 20}, kNoText, Across::Keep},
    {"icon", ControlKind::Picture, {21, 20}, kNoText, Across::Keep, false, {}, StyleIcon},
    {"scroll", ControlKind::Scroll, {60, 10}, kNoText, Across::Grow},
    {"custom", ControlKind::Custom, {40, 30}, kNoText, Across::Grow, true},
    {"date", ControlKind::Date, {60, 14}, kNoText, Across::Keep},
    {"time", ControlKind::Time, {55, 14}, kNoText, Across::Keep},
    {"line", ControlKind::Line, {20, 1}, kNoText, Across::Grow},
};

struct Word {
  std::string_view word;
  uint32_t style;
};
constexpr Word kWords[] = {
    {"default", StyleDefault},    {"disabled", StyleDisabled},     {"hidden", StyleHidden},
    {"readonly", StyleReadOnly},  {"multiline", StyleMultiline},   {"password", StylePassword},
    {"number", StyleNumber},      {"sorted", StyleSorted},         {"multiselect", StyleMultiselect},
    {"newchoice", StyleNewGroup}, {"notab", StyleNoTab},           {"alignright", StyleRight},
    {"aligncenter", StyleCenter}, {"ownerdraw", StyleOwnerDraw},   {"threestate", StyleThreeState},
    {"noprefix", StyleNoPrefix},  {"editlabels", StyleEditLabels}, {"checkitems", StyleCheckItems},
    {"vertical", StyleVertical},  {"border", StyleBorder},         {"pushlike", StylePushLike},
};

template <class Row, size_t n>
const Row* find(const Row (&table)[n], std::string_view word) {
  auto found = std::find_if(table, table + n, [&](auto& row) { return row.word == word; });
  return found == table + n ? nullptr : found;
}

struct GivenSize {
  Size size;  // 0: not given
  bool fill = false;
};
// "20x14", "w20" or "h14"
bool readSize(std::string_view word, Size& size) {
  constexpr uint32_t kLargest = 2000;
  uint32_t width = 0, height = 0;
  size_t x = word.find('x');
  bool both = x != word.npos && readNumber(word.substr(0, x), width, kLargest) &&
              readNumber(word.substr(x + 1), height, kLargest);
  if (!both && !(word.starts_with('w') && readNumber(word.substr(1), width, kLargest)) &&
      !(word.starts_with('h') && readNumber(word.substr(1), height, kLargest)))
    return false;
  if (width) size.cx = int(width);
  if (height) size.cy = int(height);
  return true;
}

class DialogReader {
 public:
  DialogReader(Lines& lines, DialogTemplate& dialog) : lines_(lines), dialog_(dialog) {}

  void read() {
    Line line = lines_.take();
    line.take();
    dialog_.id = line.takeId();
    Size given;
    while (!line.ended()) {
      if (line.peek().kind == Token::Text)
        dialog_.caption = line.takeText();
      else if (line.takeWord("resizable"))
        dialog_.resizable = true;
      else if (!readSize(line.peek().chars, given))
        line.mustEnd();  // It does not end here, so this reports the word.
      else
        line.take();
    }
    auto rules = std::make_shared<LayoutRules>();
    rules->dialog.isBlock = true;
    rules->dialog.margins = kDialogMargins;
    readRows(rules->dialog, line.indent);
    arrangeDialog(rules->dialog, dialog_.controls);
    dialog_.rules = std::move(rules);

    DialogLayout layout = layoutDialog(dialog_, given);
    // Height that nothing takes would be dead space. A dialog without controls is all for the program.
    if (!layout.growsDown && !dialog_.controls.empty()) layout = layoutDialog(dialog_, {given.cx, 0});
    dialog_.units = layout.units;
    for (size_t i = 0; i < dialog_.controls.size(); ++i) dialog_.controls[i].units = layout.controls[i];
  }

 private:
  // Blocks within blocks are read within each other.
  class Level {
   public:
    Level(int& depth, const Place& place) : depth_(depth) {
      if (depth == kDeepest) fail(place, "blocks within blocks go too deep");
      ++depth_;
    }
    ~Level() { --depth_; }

   private:
    int& depth_;
  };

  void readRows(LayoutPart& block, int indent) {
    while (lines_.below(indent)) readRow(block, lines_.take());
  }

  void readRow(LayoutPart& block, Line line) {
    Level level(depth_, line.place);
    LayoutRow row;
    bool beside = false, instead = false;
    while (true) {
      if (line.takeWord("right"))
        row.align = Align::Right;
      else if (line.takeWord("center"))
        row.align = Align::Center;
      else if (line.takeWord("indent"))
        row.indent += kIndent;
      else if (line.takeWord("alone"))
        row.alone = true;
      else if (line.takeWord("beside"))
        beside = true;
      else if (line.takeWord("or"))
        instead = true;
      else
        break;
    }
    if ((beside || instead) && block.rows.empty()) fail(line.place, "there is nothing above it");
    if (line.ended()) {
      LayoutPart column = readContent(line);
      if (column.rows.empty()) fail(line.place, "there is nothing in this row");
      if (row.align == Align::Right && !beside && !instead) {
        if (!block.side.empty()) fail(line.place, "there is a column at the right already");
        block.side.push_back(std::move(column));
        return;
      }
      row.places.push_back({std::move(column)});
    } else {
      readPlaces(row, line);
      while (lines_.below(line.indent)) {  // a long row goes on below, further in
        Line more = lines_.take();
        readPlaces(row, more);
      }
    }
    if (beside) {
      auto& places = block.rows.back().places;
      std::move(row.places.begin(), row.places.end(), std::back_inserter(places));
    } else if (instead) {
      LayoutRow& above = block.rows.back();
      if (above.places.size() > 1) {
        LayoutPart block = blockOf(std::move(above));
        above = {};
        above.places.push_back({std::move(block)});
      }
      bool isOne = row.places.size() == 1 && row.places[0].size() == 1 && row.align == Align::Left;
      above.places[0].push_back(isOne ? std::move(row.places[0][0]) : blockOf(std::move(row)));
    } else {
      block.rows.push_back(std::move(row));
    }
  }

  void readPlaces(LayoutRow& row, Line& line, bool inParentheses = false) {
    bool instead = false;
    while (!line.ended()) {
      if (inParentheses && line.takeWord(")")) {
        inParentheses = false;
        break;
      }
      if (line.takeWord("or")) {
        if (row.places.empty()) fail(line.place, "\"or\" stands between two controls");
        instead = true;
        continue;
      }
      LayoutPart part = readPart(line);
      if (!instead) row.places.emplace_back();
      row.places.back().push_back(std::move(part));
      instead = false;
    }
    if (instead) fail(line.place, "a control is missing behind \"or\"");
    if (inParentheses) fail(line.place, "the closing parenthesis is missing");
    if (row.places.empty()) fail(line.place, "there is nothing in the parentheses");
  }

  LayoutPart readPart(Line& line) {
    Level level(depth_, line.place);
    if (line.takeWord("(")) {
      LayoutRow row;
      readPlaces(row, line, true);
      return blockOf(std::move(row));
    }
    if (line.takeWord("column")) return readContent(line);
    if (line.takeWord("space")) return readSpace(line);
    Token word = line.peek();
    const Kind* kind = word.kind == Token::Word ? find(kKinds, word.chars) : nullptr;
    if (!kind) fail(line.place, "\"" + std::string(word.chars) + "\" is no control and does not belong here");
    line.take();
    return readControl(*kind, line);
  }
  // The rest of the line is the first row of a block, the lines below and further in are the others.
  LayoutPart readContent(Line& line) {
    LayoutPart block;
    block.isBlock = true;
    block.across = Across::Take;
    if (!line.ended()) {
      LayoutRow row;
      readPlaces(row, line);
      block.rows.push_back(std::move(row));
    }
    readRows(block, line.indent);
    return block;
  }
  LayoutPart readSpace(Line& line) {
    LayoutPart space;
    while (true) {
      if (line.takeWord("fill")) {
        space.across = Across::Grow;
      } else if (readSize(line.peek().chars, space.least)) {
        line.take();
      } else {
        return space;
      }
    }
  }

  LayoutPart readControl(const Kind& kind, Line& line) {
    if (dialog_.controls.size() == kMostControls) fail(line.place, "a dialog has at most 1000 controls");
    Place place = line.place;
    ControlTemplate control;
    control.kind = kind.kind;
    control.style = kind.style;
    GivenSize given = readAttributes(control, line);
    if (control.kind == ControlKind::Custom && control.windowClass.empty())
      fail(place, "the class of the custom control is missing");
    for (size_t i = 0; i < places_.size(); ++i)
      if (control.id != 0xFFFF && dialog_.controls[i].id == control.id)
        fail(place,
             "control " + std::to_string(control.id) + " stands in " + nameOf(places_[i]) + " already");
    if (control.kind == ControlKind::Radio) beginChoice(control, place);

    LayoutPart part = partOf(control.style & StylePushLike ? *find(kKinds, "button") : kind, control, given);
    part.control = int(dialog_.controls.size());
    if (part.across == Across::Grow) control.style |= StyleFillWidth;
    if (part.growsDown) control.style |= StyleFillHeight;
    if (part.role == Role::PictureButton && given.size == Size{} && !given.fill) control.style |= StyleSquare;
    const bool neverTitled =
        control.kind == ControlKind::Group && control.text.empty() && control.id == 0xFFFF;
    dialog_.controls.push_back(std::move(control));
    places_.push_back(place);
    if (kind.margins == Rect{}) return part;

    Choice around = choice_;
    choice_ = {++frames_, false};
    LayoutPart content = readContent(line);
    choice_ = around;
    part.isBlock = true;
    part.margins = kind.margins;
    // A frame that can get no title needs no room for one.
    if (neverTitled) part.margins.top = kind.margins.left;
    part.rows = std::move(content.rows);
    part.side = std::move(content.side);
    return part;
  }

  GivenSize readAttributes(ControlTemplate& control, Line& line) {
    GivenSize given;
    while (true) {
      if (line.ended() && lines_.below(line.indent) && lines_.peek().peek().kind == Token::Text) {
        int indent = line.indent;  // a long text goes on in the next line
        line = lines_.take();
        line.indent = indent;
      }
      Token next = line.peek();
      uint32_t id = 0;
      if (next.kind == Token::Text) {
        control.text += line.takeText();
        continue;
      }
      if (next.kind == Token::End) return given;
      if (readId(next.chars, id)) {
        if (control.id != 0xFFFF)
          fail(line.place, "the control has an id already, and now " + std::to_string(id));
        control.id = uint16_t(id);
      } else if (auto* word = find(kWords, next.chars)) {
        control.style |= word->style;
      } else if (next.chars == "fill") {
        given.fill = true;
      } else if (!readSize(next.chars, given.size)) {
        bool isClass = control.kind == ControlKind::Custom && control.windowClass.empty() &&
                       next.chars != "(" && next.chars != ")";
        if (!isClass) return given;
        control.windowClass = next.chars;
      }
      line.take();
    }
  }

  // The radio buttons of a frame are one choice unless it says otherwise. In the order of the controls a
  // choice ends where the next one begins.
  void beginChoice(ControlTemplate& radio, const Place& place) {
    if (!choice_.begun) radio.style |= StyleNewGroup;
    if (!(radio.style & StyleNewGroup) && choice_.frame != lastRadioFrame_)
      fail(place,
           "a frame with radio buttons of its own stands between this one and the first of its choice");
    choice_.begun = true;
    lastRadioFrame_ = choice_.frame;
  }

  static bool looksLikeButton(const ControlTemplate& control) {
    return control.kind == ControlKind::Button || control.style & StylePushLike;
  }
  static LayoutPart partOf(const Kind& kind, const ControlTemplate& control, const GivenSize& given) {
    LayoutPart part;
    part.least = kind.least;
    part.across = kind.across;
    part.growsDown = kind.growsDown;
    part.showsText = kind.textRoom != kNoText;
    if (part.showsText) part.textRoom = kind.textRoom;
    if (control.style & StyleVertical) std::swap(part.least.cx, part.least.cy);
    if (control.kind == ControlKind::Text && control.text.empty()) part.least.cx = kLaterText;
    if (control.kind == ControlKind::Text && control.style & StyleBorder) part.textRoom = kBorderRoom;
    if (looksLikeButton(control) && !pictureNameOf(control.text).empty()) {
      part.role = Role::PictureButton;
      part.least = kPictureButton;
      part.showsText = false;
      part.across = Across::Keep;
    }
    if (control.kind == ControlKind::Edit && control.style & StyleMultiline) {
      part.least.cy = 30;
      part.growsDown = true;
    }
    if (control.kind == ControlKind::Edit && control.style & StyleNumber) {
      part.least.cx = kNumberWidth;
      part.across = Across::Keep;
    }
    if (given.size.cx) {
      part.least.cx = given.size.cx;
      part.across = Across::Keep;
    }
    if (given.size.cy) part.least.cy = given.size.cy;
    if (given.size.cx && given.size.cy && !given.fill) part.growsDown = false;
    if (given.fill) part.across = Across::Grow;
    part.wraps = control.kind == ControlKind::Text && (given.fill || given.size.cx);
    return part;
  }

  Lines& lines_;
  DialogTemplate& dialog_;
  std::vector<Place> places_;  // Where each control stands in the script.
  struct Choice {
    int frame = 0;
    bool begun = false;
  } choice_;
  int frames_ = 0, lastRadioFrame_ = 0;
  int depth_ = 0;
};

}  // namespace

// Letters that say how to draw it stand before the name, and a label may follow it.
std::string_view pictureNameOf(std::string_view text) {
  size_t end = text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789,");
  if (end == text.npos || text[end] != ';') return {};
  text.remove_prefix(end + 1);
  return text.substr(0, text.find(';'));
}

void read(Lines& lines, DialogTemplate& dialog) {
  DialogReader(lines, dialog).read();
}

}  // namespace vr
