/*
 * Checks the font object that a client gets from a report object: its puts must reach the font of
 * the field or text itself, in the design as well as while a handler runs. Each case states its
 * checks once in a generic lambda and runs it on a ShownField and a ShownText.
 */
#include "shown_objects.h"

using namespace vr;

TEST_CASE("What a client changes in the font that it got changes the object") {
  ShownField field("5");
  ShownText text("a");
  auto check = [](auto& shown) {
    const NamedClient font(shown.client("Font"));
    CHECK(NamedClient(shown.client("Font")).get() == font.get());
    CHECK(font.put("Size", 12) == S_OK);
    CHECK(font.put("Bold", true) == S_OK);
    // Clients give points and the object keeps twips, twenty to a point, so 12 reads back as 240.
    CHECK(shown.object.GetFont()->GetSize() == 240);
    CHECK(shown.object.GetFont()->GetKey().weight > 400);

    // The size 30 of the handler must be gone after printing, which is why 240 is expected again
    // below.
    shown.print([&] { CHECK(NamedClient(shown.client("Font")).put("Size", 30) == S_OK); },
                [&] { CHECK(shown.client("Font").vt == VT_DISPATCH); });
    CHECK(NamedClient(shown.client("Font"))("Size").changeType(VT_I4) == S_OK);
    CHECK(shown.object.GetFont()->GetSize() == 240);
  };
  check(field);
  check(text);
}

TEST_CASE("A handler that keeps a font object changes the font of each record with it") {
  ShownField field("5");
  ShownText text("a");
  // `fontInForce` is handed in because the two kinds are asked differently: a field by GetFont, a
  // text by GetFontAt for a position.
  auto check = [](auto& shown, auto fontInForce) {
    const NamedClient font(shown.client("Font"));
    for (int record = 0; record < 3; ++record) {
      shown.print([&] { CHECK(font.put("Bold", true) == S_OK); },
                  [&] { CHECK(fontInForce()->GetKey().weight > 400); });
      // Were bold to outlast one round, the next round would start from a changed design; 400 is
      // the normal weight.
      CHECK(fontInForce()->GetKey().weight == 400);
      CHECK(font("Bold").boolVal == VARIANT_FALSE);
    }
    CHECK(NamedClient(shown.client("Font")).get() == font.get());
  };
  check(field, [&] { return field.object.GetFont(); });
  check(text, [&] { return text.object.GetFontAt(0); });
}

TEST_CASE("Sizes of a font have fractions of a point, and what a client changes after them counts too") {
  ShownField field("5");
  ShownText text("a");
  auto check = [](auto& shown) {
    const NamedClient font(shown.client("Font"));
    CHECK(font.put("Size", 10.5) == S_OK);
    CHECK(font.put("Bold", true) == S_OK);
    // 10.5 points times 20 are 210 twips.
    CHECK(shown.object.GetFont()->GetSize() == 210);
    CHECK(shown.object.GetFont()->GetKey().weight > 400);
    // 10.333 times 20 is 206.66. The put succeeds all the same, and must not keep the next one
    // from arriving as 400.
    CHECK(font.put("Size", 10.333) == S_OK);  // no whole twips
    CHECK(font.put("Size", 20) == S_OK);
    CHECK(shown.object.GetFont()->GetSize() == 400);
  };
  check(field);
  check(text);
}
