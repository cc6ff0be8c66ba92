/*
 * Draws button faces and pictures into small bitmaps and works live buttons on a test dialog, then
 * compares the outcome with tables of expected values. For painting, drawnRows turns pixels into
 * letters, so that a case can write a whole picture down as text, while lookAlike compares the
 * pictures of two live buttons. For behaviour, a Stage opens a dialog from a short description,
 * user steps are played on it, and the words that clickOfTested gives to messages are fetched with
 * takeHeard. Fetching also empties what was heard, so a test fetches after the preparation and
 * again after the step.
 */
#include "framework/controls/bitmap_button.h"
#include "framework/controls/image_button_layout.h"
#include "framework/draw/button_colours.h"
#include "platform/draw/dc.h"
#include "platform/draw/pixel.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "platform/window/picture.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
using Painter = ButtonFacePainter;
using Letters = std::vector<std::pair<char, Color>>;
// No case draws in kUntouched, so a pixel that still has it was not painted. The edge colours, for
// instance, are rgb(i, 0, 0), with neither green nor blue in them.
constexpr Color kUntouched = rgb(1, 2, 3), kRed = rgb(255, 0, 0);

// The rows of what was drawn, with a letter for each pixel. A dot stands for one that was left alone.
std::string drawnRows(Size size, Letters letters, const std::function<void(CDC&)>& draw) {
  auto pixels = std::make_shared<Bitmap>(size.cx, size.cy);
  CDC dc = CDC::onBitmap(pixels);
  dc.FillSolidRect({0, 0, size.cx, size.cy}, kUntouched);
  draw(dc);
  // The dot goes in last because the search below takes the first match: a letter of the caller's
  // wins if it has the same colour.
  letters.push_back({'.', kUntouched});
  std::string rows;
  for (int y = 0; y < size.cy; ++y) {
    std::string row;
    for (int x = 0; x < size.cx; ++x) {
      auto found = std::ranges::find(letters, colorOfPixel(pixels->row(y)[x]), &Letters::value_type::second);
      // A colour without a letter becomes a question mark, so that an unexpected one shows up in
      // the comparison.
      row += found == letters.end() ? '?' : found->first;
    }
    addWord(rows, row);
  }
  return rows;
}

// Takes each bitmap as one run of pixels, from the start of row 0 to the end of the last row. With
// four iterators std::equal answers false when the runs differ in length, so neither is read past
// its end.
bool lookAlike(const Bitmap& a, const Bitmap& b) {
  return std::equal(a.row(0), a.row(a.height()), b.row(0), b.row(b.height()));
}

// An empty word is for messages that the tests do not count. A "release" is heard only when the
// button-up message gets to the stage itself.
std::string clickOfTested(const Msg& m) {
  if (m.key() == command(IDOK)) return "ok";
  return m.key() == command(kTested) ? "click" : m.id == WM_LBUTTONUP ? "release" : "";
}
}  // namespace

TEST_CASE("the edges of a face, by the numbers of their colours") {
  ButtonColours colours{};
  Letters letters;
  // Puts the colour into the palette and among the letters at once: entry 5 is rgb(5, 0, 0) and is
  // read back as '5'.
  for (uint8_t i = 0; i < 8; ++i) letters.push_back({char('0' + i), colours[i] = rgb(i, 0, 0)});
  const struct {
    uint32_t kinds, flags;
    const char* rows;
    // DrawEdge also shrinks the box that it is given. By 2 on each side {0, 0, 7, 7} ends as {2,
    // 2, 5, 5}, and by 3, as in the last case, as {3, 3, 4, 4}.
    int deflated = 2;
  } cases[] = {
      {0, 0x200, "....... .00000. .00000. .00000. .00000. .00000. ......."},
      {5, 0x10F, "....... .222225 .233345 .231145 .231145 .244445 .555555"},
      {10, 0x08F, "....... ..5555. .5.44.2 .54..32 .54..32 .5.33.2 ..2222."},
      {1, 0x049, "....... .777777 .72...7 .72...7 .72...7 .755557 .777777", 3},
  };
  for (auto& c : cases) {
    // Drawing changes the box, so each case needs a fresh one. The lambda runs once within
    // drawnRows, which has to come before the check of the shrunken box.
    Rect box{0, 0, 7, 7};
    CHECK(drawnRows({7, 7}, letters,
                    [&](CDC& dc) { Painter(&dc, &colours).DrawEdge(box, c.kinds, c.flags); }) == c.rows);
    CHECK(box == Rect{0, 0, 7, 7}.inflated(-c.deflated, -c.deflated));
  }
}

// The bitmap is 64 x 32. Cells of 16 x 16 stand four in a row, so number 5 is the second cell of
// the second row, at {16, 16}. Row 1 and column 3 of 16 x 8 cells give {48, 8}, but the same two
// numbers as pixels give top 1 and left 3. Without a strip the cell is the whole bitmap, and with
// a width of 0 or 65, where no column can be counted, it stays at the origin.
TEST_CASE("the cells of a strip") {
  const struct {
    ImageStrip strip;
    Rect cell;
  } cases[] = {
      {{}, {0, 0, 64, 32}},
      {{ImageStrip::CellIndex, 16, 16, 5}, {16, 16, 32, 32}},
      {{ImageStrip::RowAndColumn, 16, 8, 1, 3}, {48, 8, 64, 16}},
      {{ImageStrip::PixelPosition, 16, 8, 1, 3}, {3, 1, 19, 9}},
      {{ImageStrip::CellIndex, 0, 16, 5}, {0, 0, 0, 16}},
      {{ImageStrip::CellIndex, 65, 16, 5}, {0, 0, 65, 16}},
  };
  for (auto& c : cases) {
    // The cell is worked out without a device context; drawing without one has to answer false.
    Painter painter(nullptr);
    painter.SetImageStrip(c.strip);
    CHECK(painter.GetImageRect(Bitmap(64, 32), Painter::ImagePart::Cell) == c.cell);
    CHECK_FALSE(painter.DrawImage({}, Bitmap(64, 32), Painter::ImageMapped));
  }
}

TEST_CASE("pictures take the colours of buttons") {
  // In the dark palette the button colours differ from the greys in the picture, so a mapped pixel
  // can be told from one that was copied. The letters below ask GetSysColor and must therefore
  // come after this line.
  useDarkPalette(true);
  Bitmap picture(6, 1);
  // Magenta is left out in mapping, black, the two greys and white each turn into a button colour,
  // and red belongs to none of them and stays.
  std::ranges::copy(std::array{0xFFFF00FF, 0xFF000000, 0xFF808080, 0xFFC0C0C0, 0xFFFFFFFF, pixelOf(kRed)},
                    picture.row(0));
  const Letters letters = {{'t', GetSysColor(COLOR_BTNTEXT)},
                           {'s', GetSysColor(COLOR_BTNSHADOW)},
                           {'f', GetSysColor(COLOR_BTNFACE)},
                           {'h', GetSysColor(COLOR_BTNHIGHLIGHT)},
                           {'r', kRed}};
  const struct {
    uint32_t flags;
    const char* rows;
  } cases[] = {
      {Painter::ImageMapped, ".tsfhr. ......."},
      {Painter::ImageMapped | Painter::ImageDisabled, ".ss..s. ..hh..h"},
      {Painter::ImagePlain, "????tr. ......."},  // White stays white, which is the text's colour here.
      {Painter::ImagePlain | Painter::ImageDisabled, "....... ......."},
  };
  // The canvas is one pixel wider and higher than the picture, because a disabled picture is drawn
  // twice: its dark pixels in the shadow colour at x = 1, 2 and 5, and in the highlight colour one
  // to the right and one down, at 2, 3 and 6.
  for (auto& c : cases)
    CHECK(drawnRows({7, 2}, letters, [&](CDC& dc) { Painter(&dc).DrawImage({}, picture, c.flags); }) ==
          c.rows);
  // The palette outlives the test, so it has to be set back for the tests that follow.
  useDarkPalette(false);
}

TEST_CASE("where an image button has its picture of 16 x 10 and its label of 30 x 14") {
  using enum QMImageButton::Flag;
  // A button that fits itself to a lone picture adds 2 on each side: 16 x 10 gives 20 x 14. With
  // ImageLeft the width is 8 + 16 + 2 + 30 + 8 = 64, so the label begins at 26. KeepSize leaves
  // the window at 100 x 40 and centres a lone picture, (100 - 16) / 2 = 42. The focus lies 3
  // within the window, except with FaceHugsImage, where it lies 2 outside the picture.
  const struct {
    uint32_t flags;
    Size window;
    Point image, label;
    Rect focus;
  } cases[] = {
      {0, {20, 14}, {2, 2}, {10, 8}, {3, 3, 17, 11}},
      {KeepSize, {100, 40}, {42, 15}, {50, 21}, {3, 3, 97, 37}},
      {ImageLeft, {64, 18}, {8, 4}, {26, 3}, {3, 3, 61, 15}},
      {ImageLeft | KeepSize, {100, 40}, {6, 15}, {48, 14}, {3, 3, 97, 37}},
      {ImageRight, {64, 18}, {40, 4}, {8, 3}, {3, 3, 61, 15}},
      {ImageRight | KeepSize, {100, 40}, {78, 15}, {27, 14}, {3, 3, 97, 37}},
      {ImageAbove, {34, 28}, {9, 2}, {2, 12}, {3, 3, 31, 25}},
      {ImageBelow | KeepSize, {100, 40}, {42, 14}, {35, 0}, {3, 3, 97, 37}},
      {Framed | WideFace, {26, 20}, {5, 5}, {13, 11}, {3, 3, 23, 17}},
      {FaceHugsImage | KeepSize, {100, 40}, {42, 15}, {50, 21}, {40, 13, 60, 27}},
  };
  for (auto& c : cases) {
    INFO(c.flags);
    auto places = layOutImageButton(c.flags, 0, {100, 40}, {16, 10}, {30, 14});
    CHECK(places.window.size() == c.window);
    CHECK(places.image.topLeft() == c.image);
    CHECK(places.label.topLeft() == c.label);
    CHECK(places.focus == c.focus);
  }
  // The client edge takes 2 more on each side, so 20 x 14 grows to 24 x 18.
  CHECK(layOutImageButton(0, WS_EX_CLIENTEDGE, {}, {16, 10}, {}).window.size() == Size{24, 18});
}

// Blanks and the case of letters do not matter, Z makes the button take the picture's size, and a
// label counts only with L, so "Unseen" stays unseen. Four numbers after P cut a cell of 16 x 15
// out of the strip.
TEST_CASE("what an image button's text says") {
  const struct {
    const char* text;
    bool loaded;
    Size image;
    bool takesItsSize, hasLabel = false;
  } cases[] = {
      {"IZ;FFNEWFORMULA", true, {20, 20}, true},
      {" iz ; ffnewformula ;Unseen", true, {20, 20}, true},
      {"IL;COPY;&Copy", true, {20, 20}, false, true},
      {"IZP1,16,15,1;LINEWIDTH1", true, {16, 15}, true},
      {"IAP16,15,0;LINEWIDTH1", true, {32, 15}, false},  // Three numbers are no strip.
      {"FFNEWFORMULA", false, {}, false},
      {"IZ;NOWHERE", false, {}, false},
  };
  for (auto& c : cases) {
    INFO(std::string(c.text));
    Stage stage("button 100 \"OK\" 60x30");
    stage.open();
    // SubclassAndSetup reads the window's text, so the text under test must be in place before it.
    stage.GetDlgItem(kTested)->SetWindowText(c.text);
    QMImageButton button;
    CHECK(button.SubclassAndSetup(kTested, &stage) == c.loaded);
    CHECK(button.GetPlaces().image.size() == c.image);
    // Compares two truths: without Z, or without a picture, the client area must not happen to be
    // the picture plus 2 on each side.
    CHECK((button.GetClientRect().size() == Size{c.image.cx + 4, c.image.cy + 4}) == c.takesItsSize);
    CHECK(button.GetPlaces().label.empty() != c.hasLabel);
  }
}

TEST_CASE("a picture that cannot be read is told") {
  Stage stage("button 100 \"IZ;COPY\"", "pictures\n  DAMAGED \"general.res\"");
  stage.open();
  // The answer has to be ready beforehand, because the message box comes up within LoadImage and
  // would wait there. An empty list of failures shows that the script had nothing to complain
  // about.
  DialogScript::answer("DAMAGED", IDOK);
  CHECK_FALSE(stage.item<QMImageButton>(kTested)->LoadImage("DAMAGED"));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("clicks and keys on an image button") {
  const struct {
    const char* letters;
    bool checkStyle;
    const char *keys, *heard;  // Without keys the mouse is pressed within, and released outside.
  } cases[] = {
      {"IZ", false, "{Space}", "click"}, {"IZ", false, "{Enter}", "click"},
      {"IZ", true, "{Enter}", "ok"},     {"IZ", false, "", ""},
      {"IA", false, "{Space}", "click"}, {"IA", false, "", ""},
      {"IA", true, "", "release"},
  };
  for (auto& c : cases) {
    INFO(std::string(c.letters), " ", std::string(c.keys));
    Stage stage("button 100 \"" + std::string(c.letters) + ";COPY\"");
    stage.describe = clickOfTested;
    stage.open();
    auto& button = *stage.item<QMImageButton>(kTested);
    button.SetCheckStyle(c.checkStyle);
    stage.play(DialogScript(kStage).press(kTested));
    // The first press must click whatever the style. Fetching it here leaves only the second step
    // for the check below.
    CHECK(stage.takeHeard() == "click");
    if (*c.keys)
      stage.play(userSteps(c.keys));
    else
      dragMouse(button, {{5, 5}, {-3, 5}});
    CHECK(stage.takeHeard() == c.heard);
    // Whether by key or by a release outside, the button may not stay pushed down.
    CHECK((button.GetState() & BST_PUSHED) == 0);
  }
}

TEST_CASE("checked looks pressed, and X keeps one look") {
  Stage stage("edit 99  button 100 \"IZ;COPY\"  button 101 \"IZX;COPY\"");
  stage.open();
  auto &button = *stage.item<QMImageButton>(kTested), &oneLook = *stage.item<QMImageButton>(101);
  // A copy from before the changes. It also serves for button 101, which shows the same COPY
  // picture.
  const Bitmap normal = pictureOf(button);
  // Being checked is remembered but not shown until the check style is on; the next two steps rely
  // on that order.
  button.SetChecked(true);
  CHECK(lookAlike(pictureOf(button), normal));
  button.SetCheckStyle(true);
  CHECK_FALSE(lookAlike(pictureOf(button), normal));
  oneLook.SetState(true);
  CHECK(lookAlike(pictureOf(oneLook), normal));
  oneLook.EnableWindow(false);
  CHECK(lookAlike(pictureOf(oneLook), normal));
}

TEST_CASE("a button that has taken its picture's size follows its field") {
  Stage stage("edit 99  button 100 \"IZ;COPY\"");
  stage.open();
  CWnd &field = *stage.GetDlgItem(99), &button = *stage.GetDlgItem(kTested);
  for (int width : {400, 600}) {
    stage.play(DialogScript(kStage).resize({width, 100}).step("look", looksRight()));
    CHECK(button.GetWindowRect().left - field.GetWindowRect().right < 10);
    // The picture of 20 x 20 with 2 on each side; resizing the dialog may move the button but not
    // stretch it.
    CHECK(button.GetClientRect().size() == Size{24, 24});
  }
}

// The pictures of button 2050 are numbered from 50: normal 1050, pressed 2050, and pressed in low
// resolution 4050. Disabled has none here and falls back to the normal one. Button 52 in low
// resolution finds 3052, and button 51 finds nothing, which counts as width 0.
TEST_CASE("the pictures of a bitmap button") {
  using enum TBitmapButton::Look;
  constexpr int kNone = 0, kBox = 16, kCopy = 20, kReport = 32;  // their widths
  Stage stage("button 2050 \"\"  button 51 \"\" w50",
              "pictures\n  1050 \"pictures/box-empty.xpm\"\n  2050 \"pictures/copy.xpm\"\n"
              "  4050 \"pictures/report.xpm\"\n  3052 \"pictures/copy.xpm\"");
  const struct {
    uint16_t id;
    TBitmapButton::Look look;
    bool lowResolution;
    int width;
  } cases[] = {
      {2050, Normal, false, kBox},    {2050, Pressed, false, kCopy}, {2050, Disabled, false, kBox},
      {2050, Pressed, true, kReport}, {52, Normal, true, kCopy},     {51, Normal, false, kNone},
  };
  for (auto& c : cases) {
    auto picture = TBitmapButton(nullptr, c.id).LoadStateBitmap(c.look, c.lowResolution);
    CHECK((picture ? picture->width() : kNone) == c.width);
  }
  // The objects have to exist before the dialog opens, so that they can take over their controls
  // as it is made. Then a button with a picture shrinks to it, without a margin, and one without
  // keeps its size.
  TBitmapButton withPicture(&stage, 2050), without(&stage, 51);
  stage.open();
  CHECK(withPicture.GetClientRect().size() == Size{kBox, kBox});
  CHECK(without.GetClientRect().width() > 50);
}

TEST_CASE("bitmap radio buttons are one choice") {
  Stage stage("button 100 \"\"  button 101 \"\"  button 102 \"\"  text 103 \"Third\"\n  group 104 \"Order\"",
              "pictures\n  1100 \"pictures/box-empty.xpm\"\n  2100 \"pictures/box-ticked.xpm\"");
  TRadioGroupBox group(&stage, 104);
  TBitmapRadioButton first(&stage, kTested, group), second(&stage, 101, group);
  TLabelledBitmapRadioButton third(&stage, 102, 103, group);
  // Names the checked buttons by digit and tells whether text 103 can be seen, which is so only
  // while the third is checked.
  auto checked = [&] {
    return std::string(first.GetState() ? "1" : "") + (second.GetState() ? "2" : "") +
           (third.GetState() ? "3" : "") + (stage.GetDlgItem(103)->IsWindowVisible() ? " with text" : "");
  };
  first.Check();
  second.Check();
  stage.describe = clickOfTested;
  stage.open();
  CHECK(checked() == "12");  // Nobody is unchecked while they are hidden.
  const Bitmap ticked = pictureOf(first);
  stage.play(DialogScript(kStage).press(102));
  CHECK(checked() == "3 with text");
  CHECK_FALSE(lookAlike(pictureOf(first), ticked));
  // The second press on a checked button changes nothing but is still announced, hence two clicks
  // below. The press on 102 before it has no word in clickOfTested.
  stage.play(DialogScript(kStage).press(kTested).press(kTested));
  CHECK(checked() == "1");
  CHECK(stage.takeHeard() == "click click");
}
