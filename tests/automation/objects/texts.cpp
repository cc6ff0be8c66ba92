/*
 * Drives text objects through their clients and checks format, height, indents and content
 * afterwards. One case applies the same random changes to two texts, one of them already loaded
 * into the editing engine, and compares the saved reports. Others look at the rules for automatic
 * height, and at what a handler may change for one printing without touching the design.
 */
#include <random>

#include "report/definition/change.h"
#include "shown_objects.h"
#include "support/seeds.h"

using namespace vr;

namespace {

// Makes one change drawn from `random`. Statuses are dropped on purpose, since a refused change is
// as good a step as an accepted one, provided that both texts refuse it.
void changeAtRandom(const NamedClient& text, std::minstd_rand& random) {
  static constexpr const char* kNumbers[] = {
      "LeftIndent", "RightIndent",  "FirstLineIndent",   "CharacterSpacing",
      "TextColor",  "HorAlignment", "TextRotationAngle", "CanGrow",
      "Width",      "Height"};
  static constexpr const char* kTexts[] = {"", "Sum", "two\rlines", "a\tb\r",
                                           "a text that needs several lines"};
  static constexpr int32_t kValues[] = {0, 1, 2, 3, 100, 400, 900, 2000};
  // The remainder keeps the index within whichever list is given.
  const auto any = [&](const auto& list) {
    return list[random() % std::size(list)];
  };
  // 0, 1 and 2 each pick one method, and 3 to 5 all put a number property, so half of the changes
  // are such puts.
  const uint32_t what = random() % 6;
  if (what == 0)
    static_cast<void>(text.call("SetText", {any(kTexts)}));
  else if (what == 1)
    static_cast<void>(NamedClient(text("Font")).put("Size", int32_t(4 + random() % 30)));
  else if (what == 2)
    static_cast<void>(text.call("SetLineSpacing", {int32_t(1 + random() % 3), int32_t(vrMultipleSpacing)}));
  else
    static_cast<void>(text.put(any(kNumbers), any(kValues)));  // Each refuses some of them.
}

}  // namespace

TEST_CASE("What a client makes of a text does not depend on an editor that has it, too") {
  forEachSeed(seedsUpTo(60), [](uint32_t seed) {
    ShownText plain("Total"), edited("Total");
    // This is the only difference between the two texts before the changes begin.
    must(edited.object.EnsureEngineDocumentLoaded());
    for (const ShownText* text : {&plain, &edited}) {
      // A new generator with the same seed for each text gives both the same ten changes; one
      // generator for both would give the second text other ones.
      std::minstd_rand random(seed * 7919);
      for (int i = 0; i < 10; ++i) changeAtRandom(text->client, random);
      // Both texts are loaded and synchronized before saving, so a difference in the saved reports
      // can come only from how the changes were applied.
      must(text->object.EnsureEngineDocumentLoaded());
      must(text->object.SyncParagraphsFromEngine());
    }
    CHECK(plain.report.save() == edited.report.save());
  });
}

TEST_CASE("Clients change a text as a whole") {
  ShownText shown("Total");
  // vrDefaultAlign is accepted but reads back as vrLeftAlign, and the refused 5 leaves that in
  // place.
  checkPuts(shown, {
                       {"HorAlignment", vrRightAlign, S_OK, vrRightAlign},
                       {"HorAlignment", vrDefaultAlign, S_OK, vrLeftAlign},
                       {"HorAlignment", 5, automationStatus(error::invalidAlignment), vrLeftAlign},
                       {"MaxNumberOfLines", 3, S_OK, 3},
                       {"MaxNumberOfLines", -1, E_INVALIDARG, 3},
                       {"CharacterSpacing", 300, S_OK, 300},
                       {"LeftIndent", 200, S_OK, 200},
                       {"FirstLineIndent", -100, S_OK, -100},
                       {"TextColor", 0x0000FF, S_OK, 0x0000FF},
                   });
  shown.report.changes.clear();
  CHECK(shown.client.put("SuppressIfDuplicated", false) == S_OK);  // as it is
  CHECK(shown.report.changes.empty());

  CHECK(shown.client.call("SetLineSpacing", {1.5, vrMultipleSpacing}) == S_OK);
  // New words must not take the format along: the spacing of 1.5, the character spacing and the
  // indent set before are read again below.
  CHECK(shown.client.call("SetText", {"Sum"}) == S_OK);
  CHECK(shown.client("LineSpacing").dblVal == 1.5);
  CHECK(shown.number("CharacterSpacing") == 300);
  CHECK(shown.number("LeftIndent") == 200);
}

TEST_CASE("A text is as high as its lines need, whatever has changed them, until a client says otherwise") {
  // Each row starts with a new text, so its growth comes from this one change. The values make the
  // two paragraphs need more than the 460 that they are given.
  const struct {
    const char* property;
    std::initializer_list<Variant> values;
  } kChanges[] = {
      {"SetLineSpacing", {2, int32_t(vrMultipleSpacing)}},
      {"CharacterSpacing", {200}},
      {"LeftIndent", {600}},
      {"RightIndent", {600}},
      {"FirstLineIndent", {600}},
  };
  for (const auto& change : kChanges) {
    CAPTURE(std::string(change.property));
    ShownText shown("one\rtwo three");
    REQUIRE(shown.client.put("Height", 460) == S_OK);
    // More than one value means a method to call, a single value a property to put.
    CHECK((change.values.size() > 1 ? shown.client.call(change.property, change.values)
                                    : shown.client.put(change.property, *change.values.begin())) == S_OK);
    CHECK(shown.number("Height") > 460);
    CHECK(shown.object.MeasureText() <= shown.object.GetTextRoom().cy);
    // The height that was too small a moment ago is taken and kept, because now the client has
    // asked for it after the change.
    CHECK(shown.client.put("Height", 460) == S_OK);
    CHECK(shown.number("Height") == 460);
  }
}

TEST_CASE("Indents that a client has given stay when the font grows, also without room for them") {
  ShownText text("Total\rof all");
  ShownField field("'Total'");
  const auto check = [](auto& shown) {
    // 700 and 400 together are 1100, more than the object's width of 1000. The indents must stay
    // even so, and only the height may grow with the font.
    REQUIRE(shown.client.put("LeftIndent", 700) == S_OK);
    REQUIRE(shown.client.put("RightIndent", 400) == S_OK);
    const int32_t height = shown.object.GetHeight();
    CHECK(NamedClient(shown.client("Font")).put("Size", 30) == S_OK);
    CHECK(shown.object.GetHeight() > height);
    CHECK(shown.number("LeftIndent") == 700);
    CHECK(shown.number("RightIndent") == 400);
  };
  check(text);
  check(field);
}

TEST_CASE("A handler's text is printed, and the design keeps its fields") {
  ShownText shown("Total ");
  // The paragraph with a field is added directly to the object, past the client, and the field
  // index is rebuilt before the test goes on.
  shown.object.AddParagraph(std::make_unique<RDParagraph>())
      .AddElement(makeRef<RDFieldElement>(shown.report.addFormula("Net", "5"), arial(shown.report)));
  shown.object.RebuildFieldIndex();
  // Clearing here keeps the notices of the setup out of the check that printing sends none.
  shown.report.changes.clear();
  shown.print(
      [&] {
        CHECK(shown.client.call("SetText", {"Nothing"}) == S_OK);
        CHECK(shown.client.put("MaxNumberOfLines", 1) == S_OK);
        // Not everything is open to a handler: text and line limit may change for the printing,
        // the indent may not.
        CHECK(shown.client.put("LeftIndent", 10) == E_ACCESSDENIED);
      },
      [&] { CHECK(shown.client("Text").text() == "Nothing"); });
  // The handler's SetText replaced the field only for the printing; the design has it back,
  // together with its line limit of 0.
  CHECK(shown.object.GetFieldElementCount() == 1);
  CHECK(shown.number("MaxNumberOfLines") == 0);
  CHECK(shown.report.changes.empty());

  // The same call outside of printing changes the design itself, so now the field is gone for good
  // and a notice is sent.
  CHECK(shown.client.call("SetText", {"Nothing"}) == S_OK);
  CHECK(shown.object.GetFieldElementCount() == 0);
  CHECK(shown.object.GetText() == "Nothing");
  CHECK(shown.report.sent(ChangeTextFormat));
}
