/*
 * Writes small dialog scripts, has Resources parse them, and checks the controls, styles, sizes
 * and fault messages that come out. Positions are tested through layoutDialog, whose rectangles
 * stand in the same order as the controls of the template, so that an index fits both. The layout
 * cases compare edges with each other or with the margins, and a broader case lays out larger
 * dialogs in several sizes and text widths. A script has to pass check() before its dialog is
 * used, as dialog() throws for a faulty one.
 */
#include <map>
#include <sstream>

#include "platform/base/error.h"
#include "platform/res/check.h"
#include "platform/res/resource.h"
#include "support/folder.h"

using namespace vr;

static Resources dialogOf(const std::string& rows, const std::string& head = "") {
  Resources r;
  r.add("dialog 1 " + head + "\n" + rows, "test.res");
  return r;
}

// Relations between edges, as "11.left = 21.left" or "12.left > 11.right+3".
static bool holds(const DialogTemplate& dialog, const DialogLayout& layout, const std::string& relation) {
  // Finds a control by its id and gives one of its measures. An id that is not in the dialog
  // leaves the default Rect, while an unknown name of an edge makes at() throw.
  auto edge = [&](const std::string& name) {
    size_t dot = name.find('.');
    int id = std::stoi(name.substr(0, dot));
    Rect r;
    for (size_t i = 0; i < dialog.controls.size(); ++i)
      if (dialog.controls[i].id == id) r = layout.controls[i];
    // The middle is top + bottom, twice the real one, which compares just as well and loses
    // nothing to halving.
    std::map<std::string, int> edges{
        {"left", r.left},     {"top", r.top},         {"right", r.right},          {"bottom", r.bottom},
        {"width", r.width()}, {"height", r.height()}, {"middle", r.top + r.bottom}};
    return edges.at(name.substr(dot + 1));
  };
  // Spaces separate the three parts, so the sign needs them on both sides and a "+3" must follow
  // its edge without one.
  std::istringstream in(relation);
  std::string a, sign, b;
  in >> a >> sign >> b;
  // For "11.right+3" the plus is at 8: edge() gets "11.right", and stoi reads "+3" as 3. Without a
  // plus, npos makes substr take the whole word. A right side without a dot, such as "193", is a
  // plain number.
  size_t plus = b.find('+');
  int left = edge(a), right = b.find('.') == b.npos ? std::stoi(b) : edge(b.substr(0, plus));
  if (plus != b.npos) right += std::stoi(b.substr(plus));
  // A sign that is neither "=" nor "<" counts as ">".
  return sign == "=" ? left == right : sign == "<" ? left < right : left > right;
}

TEST_CASE("where controls stand follows from how they are written") {
  // The dialogs are 200 by 100 units with a margin of 7, hence the 193 for a right edge at the
  // border, the 93 for a bottom edge and the 7 for a left or top one. A control across the full
  // width has 193 - 7 = 186.
  struct {
    const char* rows;
    std::vector<std::string> relations;
  } cases[] = {
      {"  text 10 \"Name\"     edit 11\n"
       "  text 20 \"Long name\" edit 21",  // labels make one column, edits another
       {"11.left = 21.left", "20.right < 21.left", "11.right = 193", "10.middle = 11.middle"}},
      {"  text 10 \"Name\" edit 11 button 12 \"Condition\"\n"
       "  text 20 \"Note\" edit 21 button 22 \"IZ;COPY\"\n"
       "  text 30 \"All\"  edit 31",  // the last of a short row goes on to the edge
       {"12.left = 22.left", "12.right = 193", "22.width = 14", "11.right = 21.right", "31.right = 193"}},
      {"  text \"Top\" edit 11 w30 text 12 \"cm\"\n"
       "  text \"Kind\" droplist 21",  // a unit stays with its edit
       {"11.width = 30", "12.left = 11.right+3", "21.right = 193"}},
      {"  text \"From\" edit 11  text 12 \"To\" edit 13",
       {"12.left > 11.right+3", "12.right < 13.left", "13.right = 193"}},
      {"  text \"Left\" droplist 11 button 12 \"IZ;COPY\"  text 13 \"Top\" droplist 14 button 15 "
       "\"IZ;COPY\"\n"
       "  check 21 \"Tight\" button 22 \"IZ;COPY\"  check 23 \"Shadow\" button 25 \"IZ;COPY\"",
       {"12.left = 22.left", "15.left = 25.left", "13.left = 23.left", "12.left = 11.right+2",
        "13.left > 12.right+8"}},
      {"  check 10 \"Background\" droplist 11\n  text \"Line\" droplist 21\n  right button 1 \"OK\"",
       {"11.left = 21.left", "1.top > 21.bottom+8"}},
      {"  column\n    check 10 \"A\"\n    check 11 \"B\"\n  beside\n    check 20 \"C\"\n    check 21 \"D\"",
       {"20.left > 10.right+8"}},
      {"  edit 11 number spin 12", {"11.right = 12.left", "11.top = 12.top"}},
      {"  text 10 \"Fields\"\n  list 11\n  beside\n    button 12 \"New\"\n    button 13 \"Delete them all\"\n"
       "  right button 14 \"OK\"",
       {"11.top = 12.top", "12.width = 13.width", "13.right = 193", "14.top = 11.bottom+5",
        "14.bottom = 93"}},
      {"  list 11\n  right\n    button 12 \"OK\"\n    button 13 \"Cancel\"\n  check 14 \"More\"",
       {"12.top = 7", "12.right = 193", "11.right < 12.left", "14.right < 12.left", "14.bottom = 93"}},
      {"  group 10 \"A\"\n    check 11 \"One\"\n  beside group 20 \"B\"\n    check 21 \"Two\"\n    check 22 "
       "\"Three\"",
       {"10.top = 20.top", "10.bottom = 20.bottom", "10.right < 20.left", "11.left > 10.left",
        "22.bottom < 20.bottom"}},
      {"  group 10 \"A\"  check 11 \"One\"  check 12 \"Two\"\n    check 13 \"Three\"",
       {"11.top = 12.top", "13.top > 11.bottom", "13.bottom < 10.bottom"}},
      {"  text \"Value\" combo 11 or date 12 or (edit 13 edit 14)",
       {"11.left = 12.left", "11.left = 13.left", "11.right = 14.right", "13.right < 14.left"}},
      {"  text 10 \"A\" edit 11\n  or list 12\n  check 13 \"B\"",
       {"12.left = 10.left", "12.right = 11.right", "11.top = 12.top", "13.top > 12.bottom"}},
      {"  group 10 \"A\"\n    check 11 \"One\"\n    check 12 \"Two\"\n  or group 20 \"B\"",
       {"10.top = 20.top", "10.bottom = 20.bottom", "10.right = 20.right", "10.width = 186"}},
      {"  radio 10 \"All\"\n  indent check 11 \"Some\"", {"10.left = 7", "11.left = 19"}},
      {"  center button 10 \"OK\"", {"10.left = 75", "10.top = 7"}},
      {"  button 10 \"A\" space fill button 11 \"B\"\n  space fill\n  button 12 \"C\"",
       {"10.left = 7", "11.right = 193", "12.bottom = 93"}},
      {"  text 10 \"One\" edit 11 multiline\n      button 12 \"Goes on here\"",
       {"11.top = 12.top", "11.bottom = 93"}},
      {"  text 10 \"A text that is too long for one line wraps, and what stands below makes room for it\"\n"
       "  edit 11",
       {"10.height = 16", "11.top > 10.bottom", "10.right = 193"}},
      {"  text 10 w40 \"These words wrap\"  text 11 \"Line one\\nLine two\"",
       {"10.width = 40", "11.height = 16"}},
  };
  // Some rows have buttons with a picture, as "IZ;COPY". Without these resources to fall back to,
  // check() would report the picture as missing.
  const Resources withPictures = loadResources(resourceFolder()).value();
  for (auto& c : cases) {
    CAPTURE(std::string(c.rows));
    Resources r = dialogOf(c.rows, "200x100");
    r.fallBackTo(withPictures);
    CHECK(r.check() == std::vector<std::string>{});
    auto& dialog = *r.dialog(1);
    // Laid out in the size that the dialog itself has, which is not always 200x100: a dialog whose
    // controls cannot use the height is lower.
    DialogLayout layout = layoutDialog(dialog, dialog.units);
    for (auto& relation : c.relations) {
      CAPTURE(relation);
      CHECK(holds(dialog, layout, relation));
    }
  }
}

TEST_CASE("a dialog grows: lists and fields take the room, buttons move along") {
  Resources r =
      dialogOf("  text \"Name\" edit 10\n  list 11\n  beside button 12 \"New\"\n  right button 13 \"OK\"",
               "\"Things\" 200x100 resizable");
  auto& dialog = *r.dialog(1);
  CHECK(dialog.resizable);
  CHECK(dialog.caption == "Things");
  DialogLayout small = layoutDialog(dialog, dialog.units), large = layoutDialog(dialog, {260, 150});
  CHECK(small.units == Size{200, 100});
  // How far each edge moves between the two sizes, as left, top, right, bottom. Equal numbers for
  // left and right mean that the control moved; a 0 on the left with a larger right means that it
  // grew.
  auto growth = [&](size_t i) {
    Rect a = small.controls[i], b = large.controls[i];
    return Rect{b.left - a.left, b.top - a.top, b.right - a.right, b.bottom - a.bottom};
  };
  // Index 0 is the label, so 1 is edit 10, 2 the list, 3 "New" and 4 "OK". The dialog gains 260 -
  // 200 = 60 across and 150 - 100 = 50 down. The edit takes the width, the list takes both, "New"
  // keeps its height beside the list, and "OK" follows the corner.
  CHECK(growth(1) == Rect{0, 0, 60, 0});
  CHECK(growth(2) == Rect{0, 0, 60, 50});
  CHECK(growth(3) == Rect{60, 0, 60, 0});
  CHECK(growth(4) == Rect{60, 50, 60, 50});
}

// Every arrangement that ours have, in every size and with fonts that are wider than was thought.
TEST_CASE("no control overlaps another, leaves its dialog or cuts its text") {
  Resources r;
  r.add(readFile(sourceFolder() + "/tests/platform/res/dialogs.res"), "dialogs.res");
  r.fallBackTo(loadResources(resourceFolder()).value());  // for its pictures
  CHECK(r.check() == std::vector<std::string>{});
  for (uint16_t id : {16867, 16866, 16655, 16739, 16689, 16547, 16577, 4099, 16394, 103, 22744, 16571}) {
    // The sizes include none at all and 1x1, too small for the controls, and both narrow and wide
    // ones. The result is judged in layout.units, the size that the layout settled on, not in the
    // one asked for.
    for (int widerBy : {0, 50, 100})
      for (Size size : {Size{}, Size{1, 1}, Size{200, 400}, Size{500, 300}}) {
        CAPTURE(id);
        CAPTURE(widerBy);
        CAPTURE(size.cx);
        // Stands for a font that is wider by a percentage: with widerBy 50 an estimate of 40
        // becomes 40 * 150 / 100 = 60.
        MeasureText measure = [&](std::string_view text) {
          return estimatedTextWidth(text) * (100 + widerBy) / 100;
        };
        // A copy, because the size and the rectangles of the layout are written into it below. The
        // template in r stays as it was for the next round.
        DialogTemplate dialog = *r.dialog(id);
        DialogLayout layout = layoutDialog(dialog, size, measure);
        dialog.units = layout.units;
        // misplacedControls looks at the template alone, so it sees the layout only after the
        // rectangles are copied over.
        for (size_t i = 0; i < dialog.controls.size(); ++i) dialog.controls[i].units = layout.controls[i];
        CHECK(misplacedControls(dialog) == std::vector<std::string>{});
        for (auto& control : dialog.controls) {
          std::string text = control.text;
          // A "&" marks the key of a label and takes no room itself, so it must not count in the
          // width.
          std::erase(text, '&');
          // These kinds show their text in one line and cannot wrap it. Buttons with a ";" are
          // left out, since their text also names a picture.
          bool oneLine = control.kind == ControlKind::Check || control.kind == ControlKind::Radio ||
                         (control.kind == ControlKind::Button && control.text.find(';') == std::string::npos);
          // Beside the text there have to be 10 units for the box or the border: a text of 60
          // needs a control of at least 70.
          if (oneLine) CHECK(control.units.width() >= measure(text) + 10);
        }
      }
  }
}

TEST_CASE("words behind a control say what it is like") {
  // The style is compared as a whole, so a flag too many fails as well. A multiline edit without a
  // size fills width and height; "w40" or "40x40" takes the filling away. A radio button that is
  // the first of its dialog begins a choice without being told.
  struct {
    const char* words;
    ControlKind kind;
    uint32_t style;
  } cases[] = {
      {"button 5 \"OK\" default", ControlKind::Button, StyleDefault},
      {"edit 5 readonly multiline", ControlKind::Edit,
       StyleReadOnly | StyleMultiline | StyleFillWidth | StyleFillHeight},
      {"edit password 5 w40", ControlKind::Edit, StylePassword},
      {"list 5 sorted multiselect 40x40", ControlKind::List, StyleSorted | StyleMultiselect},
      {"icon 5 \"16775\" hidden", ControlKind::Picture, StyleIcon | StyleHidden},
      {"custom 5 PreviewPicture 60x60", ControlKind::Custom, 0},
      {"radio 5 \"One\" pushlike", ControlKind::Radio, StyleNewGroup | StylePushLike},
      {"radio 5 \"One\"", ControlKind::Radio, StyleNewGroup},
      {"button close=5 \"&Close\" default", ControlKind::Button, StyleDefault},  // a name for programs
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.words));
    // The two spaces make the words a row of the dialog; they would not belong to it without an
    // indent.
    Resources r = dialogOf(std::string("  ") + c.words);
    auto& control = r.dialog(1)->controls.at(0);
    CHECK(control.kind == c.kind);
    CHECK(control.style == c.style);
    CHECK(control.id == 5);
    CHECK(control.windowClass == (c.kind == ControlKind::Custom ? "PreviewPicture" : ""));
  }
}

TEST_CASE("of the alternatives for a place, only the first that is not hidden is seen") {
  // Check 20 is hidden by its own word, so 21 takes the place and 22 is hidden. Group 31 gives way
  // to list 30, and check 32 inside it has to vanish along with it.
  Resources r = dialogOf(
      "  edit 10 or (date 11 time 12)\n"
      "  check 20 hidden or check 21 or check 22\n"
      "  list 30\n  or group 31\n    check 32");
  std::string seen;
  for (auto& control : r.dialog(1)->controls)
    if (!(control.style & StyleHidden)) seen += std::to_string(control.id) + " ";
  CHECK(seen == "10 21 30 ");
}

TEST_CASE("a dialog is no higher than its controls can use") {
  // An edit of one line cannot use more height: 28 less the margins of 7 above and below leaves 14
  // for it. A list can, so the dialog below keeps its 100.
  CHECK(dialogOf("  edit 10", "200x100").dialog(1)->units == Size{200, 28});
  CHECK(dialogOf("  list 10", "200x100").dialog(1)->units == Size{200, 100});
}

TEST_CASE("the radio buttons of a frame are one choice, unless another is begun") {
  // Button 11 continues the choice of 10, and 12 breaks it off by its word. The group is a frame
  // of its own, so 13 begins anew, but a column is none, and 14 still belongs to 13.
  Resources r = dialogOf(
      "  radio 10 \"A\"  radio 11 \"B\"\n"
      "  radio 12 \"C\" newchoice\n"
      "  group \"G\"\n    radio 13 \"D\"\n    column\n      radio 14 \"E\"");
  std::string begun;
  for (auto& control : r.dialog(1)->controls)
    if (control.style & StyleNewGroup) begun += std::to_string(control.id) + " ";
  CHECK(begun == "10 12 13 ");
}

TEST_CASE("faults in a dialog name their line") {
  struct {
    const char *rows, *fault;
  } cases[] = {
      {"  text \"A\" edti 5", "test.res:2: \"edti\" is no control and does not belong here"},
      {"  edit 5\n\n  edit 5", "test.res:4: control 5 stands in test.res:2 already"},
      {"  edit a-b=5", "test.res:2: \"a-b=5\" is no control and does not belong here"},
      {"  edit 5 6", "test.res:2: the control has an id already, and now 6"},
      {"  text \"A", "test.res:2: the text lacks its closing quote"},
      {"  (edit 5", "test.res:2: the closing parenthesis is missing"},
      {"  edit 5)", "test.res:2: \")\" is no control and does not belong here"},
      {"  beside button 5", "test.res:2: there is nothing above it"},
      {"  beside", "test.res:2: there is nothing above it"},
      {"  right", "test.res:2: there is nothing in this row"},
      {"  edit 5 or", "test.res:2: a control is missing behind \"or\""},
      {"  custom 5", "test.res:2: the class of the custom control is missing"},
      {"  radio 5\n  group\n    radio 6\n  radio 7",
       "test.res:5: a frame with radio buttons of its own stands between this one and the first of its "
       "choice"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.rows));
    Resources r = dialogOf(c.rows);
    // Reading the script does not throw for these faults. They are kept for check(), which must
    // give exactly this one, and asking for the dialog throws.
    CHECK(r.check() == std::vector<std::string>{c.fault});
    CHECK_THROWS_AS(r.dialog(1), CResourceException);
  }
}
