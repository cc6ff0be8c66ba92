/*
 * Puts properties that fields, texts and other objects have in common, and reads back what the
 * object made of them. Beside statuses and values, the cases look at the notices that the report
 * sends, since an unchanged value must send none. Formatting state matters too: the same put can
 * succeed in the design, fail during formatting and succeed again within a format event.
 */
#include "platform/com/bstr.h"
#include "platform/com/categories.h"
#include "report/definition/change.h"
#include "report/formats/border.h"
#include "report/objects/object_format.h"
#include "shown_objects.h"

using namespace vr;

TEST_CASE("Clients change what all objects share") {
  ShownField shown("5");
  const HRESULT invalidStyle = automationStatus(error::invalidLineStyle);
  // The rows work on one field in turn, so a refused put must leave the value of the last accepted
  // one: Width 59 fails and 60 stays. Height begins at 200, from the default rectangle. The limit
  // for Top shows in a sum: (1 << 20) - 100 plus a height of 200 ends 100 beyond 1 << 20. Flags
  // read back as -1, the automation value for true, even when 1 was put.
  checkPuts(shown,
            {
                {"Left", 300, S_OK, 300},
                {"Left", -1, E_INVALIDARG, 300},
                {"Top", 40, S_OK, 40},
                {"Top", -1, automationStatus(error::invalidNegativeValue), 40},
                {"Width", 60, S_OK, 60},
                {"Width", 59, E_INVALIDARG, 60},
                {"Height", 59, E_INVALIDARG, 200},
                {"Top", (1 << 20) - 100, E_INVALIDARG, 40},  // The bottom would lie beyond all lengths.
                {"Left", INT32_MAX, E_INVALIDARG, 300},
                {"Top", INT32_MAX, E_INVALIDARG, 40},
                {"Width", INT32_MAX, E_INVALIDARG, 60},
                {"Height", INT32_MAX, E_INVALIDARG, 200},
                {"TopLineStyle", vrLSDotLine, S_OK, vrLSDotLine},
                {"TopLineStyle", 5, invalidStyle, vrLSDotLine},
                {"HasDropShadow", 1, S_OK, -1},
                {"Suppress", -1, S_OK, -1},
                {"KeepTogether", 0, S_OK, 0},
                {"CloseAtPageBreak", 0, S_OK, 0},
                {"BackColor", 0x0000FF, S_OK, 0x0000FF},
                {"BackColor", -1, S_OK, -1},
                {"BackColor", 0x7F000000, E_INVALIDARG, -1},
            });
}

TEST_CASE("A put drops the formula that would overrule it, and does nothing when nothing changes") {
  ShownField shown("5");
  // The border is a copy, so the formula counts only once SetAdornment has taken it back.
  RDAdornmentType border = *shown.object.GetAdornment();
  border.SetFormula(BorderAttribute::DropShadow, shown.report.conditional(kFlagAttribute, "1 = 1"));
  REQUIRE(!shown.object.SetAdornment(border));

  // Putting the value that the property already reads leaves the formula as the only thing that
  // can change, and the notice must come from dropping it.
  const int32_t shadow = shown.number("HasDropShadow");
  shown.report.changes.clear();
  CHECK(shown.client.put("HasDropShadow", shadow) == S_OK);
  CHECK(!shown.object.GetAdornment()->HasFormula(BorderAttribute::DropShadow));
  CHECK(shown.report.sent(ChangeObjectMoved));

  // With the formula gone, the same put changes nothing, so no notice may follow.
  shown.report.changes.clear();
  CHECK(shown.client.put("HasDropShadow", shadow) == S_OK);
  CHECK(shown.report.changes.empty());
}

TEST_CASE("The notice of a changed frame has the place of the frame from before") {
  ShownField shown("5");
  CHECK(shown.client.put("HasDropShadow", true) == S_OK);
  const Rect framed = shown.object.GetFullRect();
  // Without a shadow that reaches beyond the content, the old and new place would be equal and the
  // check below would prove nothing.
  REQUIRE(framed != shown.object.GetContentRect());
  Rect told;
  // The rectangle is copied within the callback, because the notice is only passed by pointer for
  // the call.
  shown.report.onChange = [&](int32_t code, QMChangeData* data) {
    if (code == ChangeObjectMoved) told = static_cast<ObjectSectionNotice&>(*data).rect;
  };
  CHECK(shown.client.put("HasDropShadow", false) == S_OK);
  CHECK(told == framed);
}

TEST_CASE("Names belong to one object, and only the design has them to give") {
  ShownField shown("5");
  CHECK(shown.client.put("Name", "Frame") == S_OK);
  CHECK(shown.client("Name").text() == "Frame");
  CHECK(shown.client.put("Name", "no name") == automationStatus(error::invalidName));
  CHECK(shown.client.put("Name", "PrintOut") ==
        automationStatus(error::invalidName));  // a member of every report

  int32_t id = 0;
  // The name was put as "Frame", so finding "FRAME" shows that case does not count.
  CHECK(shown.report.document().GetDispatchIdOfName("FRAME", id) == S_OK);
  CHECK(id == shown.object.dispatchId);
  CHECK(shown.report.document().FindMember(id) == &shown.object);

  // Once formatting has begun, a put outside a format event is denied. Within the event Left may
  // change, but Name still may not, as it belongs to the design.
  shown.report.details().EnterFormatting();
  CHECK(shown.client.put("Left", 0) == E_ACCESSDENIED);
  {
    const RDSection::FormatEventScope event(shown.report.details());
    CHECK(shown.client.put("Left", 700) == S_OK);
    CHECK(shown.client.put("Name", "Other") == E_ACCESSDENIED);
  }
  shown.report.details().LeaveFormatting();

  // RemoveObject gives no error here. The client still holds its reference afterwards, and a call
  // through it must answer E_POINTER instead of reaching the removed object.
  CHECK(!RemoveObject(shown.report.definition(), shown.object));
  CHECK(shown.client.call("Name") == E_POINTER);
}

TEST_CASE("Property browsers find a heading for each property") {
  // The PROPCAT values are the predefined categories, for which the object gives an empty name;
  // 100, 103 and 106 are its own and need a heading. 9999 is no known property and must still
  // succeed, with PROPCAT_Misc.
  const struct {
    int32_t property, category;
    std::string name;
  } kProperties[] = {
      {105, PROPCAT_Position, ""}, {118, PROPCAT_Font, ""},     {126, 100, "Number Format:"},
      {403, 103, "Date Format:"},  {458, 106, "Graph Format:"}, {9999, PROPCAT_Misc, ""},
  };
  ShownField shown("5");
  const ComPtr<ICategorizeProperties> browsed =
      ComPtr<IDispatch>(shown.client.get()).as<ICategorizeProperties>();
  REQUIRE(browsed);
  for (auto& row : kProperties) {
    CAPTURE(row.property);
    int32_t category = 0;
    Bstr name;
    CHECK(browsed->MapPropertyToCategory(row.property, &category) == S_OK);
    CHECK(category == row.category);
    CHECK(browsed->GetCategoryName(category, 0, name.out()) == S_OK);
    CHECK(name.text() == row.name);
  }
}
