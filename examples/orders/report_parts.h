// What the demo's reports have in common: their tables, and how their texts look. Lengths are twips, and
// colours 0xBBGGRR.
#pragma once
#include "client/Report.h"
#include "client/Section.h"
#include "platform/com/font.h"

namespace vr {

// kWidth is what A4 paper has between the margins, and kLine the height of a line in the style kPlain.
constexpr int32_t kMargin = 720, kWidth = 10400, kLine = 240;
constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF, kBlue = 0x8C4600, kPale = 0xF5EBE1;

// An empty report on A4 paper.
client::Report newReport(const client::Application&, const std::string& title);

enum Table : int32_t { kOrders = 1, kCustomers, kProducts };  // as the reports count them
// Adds the tables, and the formula {@Amount}, which is the price of an order.
void addTables(const client::Report&, const std::string& database);
client::Object fieldOf(const client::Report&, Table, const char* name);

// Shows a section in this height. Its name is that of its area: "RH" and "RF" are the report's header and
// footer, "PH" and "PF" the page's, "GH1" and "GF1" those of the first group, and "D" the details.
client::Section band(const client::Report&, const char* name, int32_t height);

struct Style {
  int32_t points = 9;
  bool bold = false;
  uint32_t colour = kBlack;
};
constexpr Style kPlain, kBold{.bold = true}, kHeading{.bold = true, .colour = kBlue};

// Gives a text or a field its looks, and the size that reaches to `right`.
template <class Shown>
Shown styled(const Shown& object, int32_t right, const Style& style, VRAlignment alignment = vrLeftAlign) {
  object.setFont(OleCreateFontIndirect({.name = "Arial",
                                        .size = CURRENCY{style.points * 10'000},
                                        .weight = int16_t(style.bold ? 700 : 400)})
                     .as<IFontDisp>());
  object.setTextColor(style.colour);
  object.setHorAlignment(alignment);
  object.setWidth(right - object.Left());
  object.setHeight(style.points * kLine / kPlain.points);
  return object;
}

}  // namespace vr
