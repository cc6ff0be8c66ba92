// A report whose objects are formatted by hand, and a device that reads back what they draw. Every character
// of the font is one cell wide.
#pragma once
#include <map>

#include "framework/draw/draw_context.h"
#include "framework/draw/font_manager.h"
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/objects/formatted_text.h"
#include "output/formatting/objects/split_state.h"
#include "platform/base/text.h"
#include "platform/draw/target.h"
#include "report/bands/section.h"
#include "report/formats/border.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "support/test_pch.h"
#include "support/test_report.h"

namespace vr {

// In twips: a font of size 200 is 10 points high, and Courier New advances 0.6 of that for each
// character, 6 points or 120 twips.
inline constexpr int32_t kCell = 120;

// Keeps characters by baseline instead of painting them. Clips are ignored, so text that a clip
// would cut off is still read back.
struct ReadingDevice : DrawTarget {
  const DeviceInfo& device() const override { return info; }
  void setClip(const Clip*) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void stroke(const Path&, const Stroke&) override { ++shapes; }
  void fill(const Path&, const Fill&) override { ++shapes; }
  void text(const GlyphRun& run) override {
    // Only a run that finds no rows sets this, so it belongs to the first run since the rows were
    // last cleared.
    if (rows.empty()) left = int32_t(run.origin.x);
    lastLeft = int32_t(run.origin.x);
    colour = run.color;
    // Runs on one baseline are joined in the order they are drawn, whatever their horizontal
    // places, with no blank put between them.
    for (char32_t c : run.characters) appendCharacter(rows[int32_t(run.origin.y)], c);
  }

  // At this resolution one device unit is one twip, so the coordinates of runs compare directly
  // with report measures.
  DeviceInfo info{.dpiX = kTwipsPerInch, .dpiY = kTwipsPerInch, .size = {20000, 20000}};
  std::map<int32_t, std::string> rows;  // by baseline
  int32_t left = 0, lastLeft = 0;  // of the first and of the last run
  Color colour{};
  int shapes = 0;
};

enum class Kind { String, Memo, TransientMemo, Text };
using Piece = std::unique_ptr<PFFormattedObject>;

// The order of the members matters, since each is initialised from earlier ones: the reader and
// the font from the report, the line height from the font, the device context from the reading
// device and the drawing context from that.
struct Sheet {
  TestReport report;
  Ref<TestReader> reader = report.reader();
  FontRef font = report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  const int32_t line = int32_t(lineHeightOf(font->GetMetrics()));
  std::shared_ptr<ReadingDevice> seen = std::make_shared<ReadingDevice>();
  CDC dc{seen};
  QMDrawContext context{dc};

  Sheet() { report.database().add("Orders", "Letter", FieldType::TransientMemo, {}, 255); }

  // Hands the object to the details section and returns a reference to it there. A width of 4
  // cells gives 4 * 120 + 5 = 485 twips, enough for four characters but not for five. A fraction
  // of a line is allowed and is cut to whole twips.
  template <class Object>
  Object& place(std::unique_ptr<Object> made, int cells, double lines) {
    auto& object = static_cast<Object&>(report.details().AddObject(std::move(made)));
    object.SetPosition({1200, 0});
    object.SetSize({cells * kCell + 5, int32_t(lines * line)});
    return object;
  }
  RDFieldObject& addField(RDFieldDefinition& field, int cells = 12, double lines = 1) {
    return place(std::make_unique<RDFieldObject>(&report.details(), &field, font), cells, lines);
  }
  RDFieldObject& addField(std::string_view name) { return addField(report.field(name)); }
  RDTextObject& addText(std::string_view text, int cells = 12, double lines = 1) {
    return place(RDTextObject::CreateWithText(&report.details(), text, font), cells, lines);
  }
  // It may be cut at the end of a page.
  RDReportObject& add(Kind kind, const std::string& text, double lines, bool canGrow) {
    auto addShowing = [&](std::string_view name) -> RDReportObject& {
      // Values are kept by field, not by object: a second object of the same kind shows the same
      // field, and the later text replaces the earlier one for both.
      reader->values[&report.field(name)] = ValueBytes::OfText(text);
      return addField(report.field(name), 4, lines);
    };
    RDReportObject& object = kind == Kind::Text ? addText(text, 4, lines)
                                                : addShowing(kind == Kind::String ? "Customers.Name"
                                                             : kind == Kind::Memo ? "Orders.Notes"
                                                                                  : "Orders.Letter");
    editFormat(object, [&](auto& format) {
      format.canGrow = canGrow;
      format.keepTogether = false;
    });
    return object;
  }

  // Changes a copy and sets it back, so that the object receives the whole format through its
  // setter and a refusal fails the test. The two functions below work alike.
  template <class Change>
  static void editFormat(RDReportObject& object, Change change) {
    RDReportObjectFormat format = *object.GetObjectFormat();
    change(format.edit());
    must(object.SetObjectFormat(format));
  }
  template <class Change>
  static void editBorder(RDReportObject& object, Change change) {
    RDAdornmentType border = *object.GetAdornment();
    change(border.edit());
    must(object.SetAdornment(border));
  }
  template <class Change>
  static void editFieldFormat(RDFieldObject& object, Change change) {
    RDFieldFormat format = *object.GetFieldFormat();
    change(format);
    must(object.SetFieldFormat(format));
  }
  // A text object holds the limit itself, a field object holds it in the string part of its field
  // format.
  static void limitLines(RDReportObject& object, uint16_t most) {
    if (object.IsTextObject()) return static_cast<RDTextObject&>(object).SetMaxNumberOfLines(most);
    editFieldFormat(static_cast<RDFieldObject&>(object),
                    [&](auto& format) { format.string.edit().maxNumberOfLines = most; });
  }

  static Ref<FLVariableSnapshot> newState() { return makeRef<FLVariableSnapshot>(1u); }

  Piece format(RDReportObject& object, const FormatRequest& request) {
    Piece piece;
    must(object.CreateFormattedObject(piece, *reader));
    // The state left by the page before must be resumed before formatting, or the piece would
    // begin again at the start of the text. Without an incoming state nothing is found and the
    // piece starts fresh.
    if (const PFSplitState* state = findSplitState(request.pageStateIn, object)) piece->Resume(*state);
    bool dropped = false;
    must(piece->Format(dropped, request));
    return piece;
  }
  Piece format(RDReportObject& object) { return format(object, {*reader, context}); }

  // The object's pieces on pages of that height, each of which it begins.
  std::vector<Piece> paginate(RDReportObject& object, int32_t height) {
    std::vector<Piece> pieces;
    // The first round runs because there are no pieces yet. Each later one needs a split state
    // that the previous page left for this object, so the outgoing state of one page becomes the
    // incoming state of the next.
    for (Ref<FLVariableSnapshot> in; pieces.empty() || findSplitState(in.get(), object);) {
      // Stops a text that never gets shorter from one page to the next, which would otherwise loop
      // forever.
      REQUIRE(pieces.size() < 5000);
      const Ref<FLVariableSnapshot> out = newState();
      Piece piece = format(object, {.reader = *reader,
                                    .measuring = context,
                                    .bottomLimit = height,
                                    .pageStateIn = in.get(),
                                    .pageStateOut = out.get(),
                                    .noRetry = true});
      SplitRequest split{height, in.get(), out.get(), true};
      bool kept = true;
      // A piece that ends within the page is left whole. Splitting the others writes their
      // remainder to the outgoing state.
      if (piece->GetOuterRect().bottom > height) must(piece->Split(kept, split));
      REQUIRE(kept);
      // The loop goes by the state alone, so it has to agree with what the piece says: otherwise
      // pages would be lost or added without notice.
      REQUIRE(piece->IsContinued() == (findSplitState(out.get(), object) != nullptr));
      pieces.push_back(std::move(piece));
      in = out;
    }
    return pieces;
  }

  // The object's lines, with blanks between them.
  std::string drawn(PFFormattedObject& piece) {
    // Cleared for each piece, so that the rows, the shapes and the left edge of the first run tell
    // of this drawing alone.
    seen->rows.clear();
    seen->shapes = 0;
    piece.Draw(context, {0, 0, 20000, 20000}, {});
    std::string text;
    // The map is sorted, so rows are read from top to bottom. Blanks at the end of a row are cut;
    // a row of nothing but blanks gives npos + 1 = 0 and leaves an empty text.
    for (auto& [baseline, row] : seen->rows)
      text.append(text.empty() ? "" : " ").append(row.substr(0, row.find_last_not_of(' ') + 1));
    return text;
  }
  std::string drawn(const std::vector<Piece>& pieces) {  // with "|" between the pages
    std::string text;
    for (const Piece& piece : pieces) text += drawn(*piece) + "|";
    // Takes off the last "|". Without pieces the length wraps round to the largest size and the
    // result is an empty text.
    return text.substr(0, text.size() - 1);
  }
};

// Words of which each fills a line of four cells: "w001 w002".
inline std::string words(int count) {
  std::string text;
  // Adding 1000 and dropping the first digit pads with zeros: 7 gives 1007 and then "w007". The
  // remainder keeps words at four characters, so the thousandth is "w000".
  for (int i = 1; i <= count; ++i) text += (i > 1 ? " w" : "w") + std::to_string(1000 + i % 1000).substr(1);
  return text;
}

}  // namespace vr
