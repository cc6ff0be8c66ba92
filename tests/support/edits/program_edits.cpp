// Properties that a program sets. Each change ends the history, and what follows must be undone to it.
#include "client/Report.h"
#include "report/definition/format_styles.h"
#include "report/document/report_document.h"
#include "report/objects/report_object.h"
#include "support/client.h"
#include "support/edits/edits.h"
#include "support/edits/stored_form.h"
#include "support/handles.h"

namespace vr {
namespace {

constexpr const char* kPlaces[] = {"Left", "Top", "Width", "Height"};
constexpr const char* kLooks[] = {"LeftLineStyle",
                                  "BottomLineStyle",
                                  "HasDropShadow",
                                  "BackColor",
                                  "BorderColor",
                                  "TextColor",
                                  "Suppress",
                                  "CloseAtPageBreak",
                                  "CanGrow",
                                  "HorAlignment",
                                  "TextRotationAngle",
                                  "LineStyle",
                                  "LineThickness",
                                  "FillColor",
                                  "ExtendToBottomOfSection",
                                  "CornerEllipseWidth",
                                  "CornerEllipseHeight",
                                  "MaxNumberOfLines",
                                  "SuppressIfDuplicated",
                                  "CharacterSpacing",
                                  "FirstLineIndent",
                                  "LeftIndent",
                                  "RightIndent",
                                  "DecimalPlaces",
                                  "CurrencySymbolType",
                                  "UseSystemDefaults",
                                  "LeftCropping",
                                  "XScaling"};
// Each property refuses some of these, and most objects lack some properties.
constexpr int32_t kValues[] = {0, 1, 2, 3, 20, 100, 400, 1300, 3000};

// The editor rounds what a program may set exactly, and undo cannot tell that from a change.
void passThroughEditorIfChanged(const EditedReport& report) {
  QMStringArray names;
  if (!report.document().GetUndoNames(names) && !report.document().GetRedoNames(names))
    passTextsThroughEditor(report.definition());
}

// Random lines and boxes have rectangles that do not match their ends, so they are not moved.
std::unique_ptr<QMCommand> setProperty(EditedReport& report, Choices& choices) {
  const std::vector<RDReportObject*> objects = report.objectsAndCells();
  if (objects.empty()) return nullptr;
  RDReportObject& object = *choices.from(objects);
  const NamedClient client(object);
  const int32_t value = choices.from(kValues);
  if (choices.oneIn(6))
    static_cast<void>(NamedClient(client("Font")).put("Size", choices.between(4, 40)));
  else if (choices.oneIn(4) && !object.IsDrawingObject())
    static_cast<void>(client.put(choices.from(kPlaces), value));
  else
    static_cast<void>(client.put(choices.from(kLooks), value));
  passThroughEditorIfChanged(report);
  return nullptr;
}

std::unique_ptr<QMCommand> setStyle(EditedReport& report, Choices& choices) {
  const auto style = VRReportFormatStyle(choices.between(0, kFormatStyleCount - 1));
  static_cast<void>(
      failureOf([&] { handleOf<client::Report>(report.document()).setReportFormatStyle(style); }));
  passThroughEditorIfChanged(report);
  return nullptr;
}

constexpr EditRow kRows[] = {
    {"a program sets a property", setProperty},
    {"a program gives the report a style", setStyle},
};

}  // namespace

std::span<const EditRow> programEdits() {
  return kRows;
}

}  // namespace vr
