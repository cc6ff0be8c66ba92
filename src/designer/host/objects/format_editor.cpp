/*
 * Turns one session of a format sheet into a single command on the document. RunFormatEditor picks
 * a path by the first selected object: selected words of a text, lines and boxes, or all else.
 * Each path holds the objects by their proxies before the dialog opens and asks afterwards which
 * are left, since a modal dialog lets other work go on. The sheet edits one object, and the
 * difference between its state before and after is then laid on the others. For whole objects,
 * submitChanges joins the commands and tells clients about the changes.
 */
#include "designer/host/objects/format_editor.h"

#include <algorithm>

#include "designer/format/field_sheets.h"
#include "designer/format/objects/drawing_sheet.h"
#include "designer/format/objects/picture_sheet.h"
#include "designer/format/objects/subreport_sheet.h"
#include "designer/format/text/selected_text_sheet.h"
#include "designer/format/text/text_sheet.h"
#include "framework/objects/proxy.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/picture_object.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

using Objects = std::vector<RDReportObject*>;

// Others may delete the selected objects while the user looks at a sheet. Their proxies stay, and then know
// of no object.
class HeldObjects {
 public:
  explicit HeldObjects(std::span<RDReportObject* const> objects) {
    for (RDReportObject* object : objects) proxies_.emplace_back(object->GetIDispatch(/*addRef=*/false));
  }
  // Keeps the order of the selection but leaves out objects that are gone, so the list can be
  // shorter and its first entry another object than before.
  Objects remaining() const {
    Objects objects;
    for (const ComPtr<IDispatch>& proxy : proxies_)
      if (RDReportObject* const object = behind(proxy)) objects.push_back(object);
    return objects;
  }
  // Tells clients that show the properties of an object beside the design.
  void announceProperties() const {
    // The object is looked up again before each of the three events, because a client that handles
    // one of them may delete it.
    for (const ComPtr<IDispatch>& proxy : proxies_)
      for (const auto raise : {&RDReportObject::RaiseBorderChanges, &RDReportObject::RaiseObjectFormatChanges,
                               &RDReportObject::RaisePositionChanges})
        if (RDReportObject* const object = behind(proxy)) (object->*raise)();
  }

 private:
  static RDReportObject* behind(const ComPtr<IDispatch>& proxy) {
    return dynamic_cast<RDReportObject*>(QMProxy::FromUnknown(proxy.get()));
  }

  std::vector<ComPtr<IDispatch>> proxies_;
};

// Nothing is changed while the document is being formatted for print, and that is tested even when
// there are no commands. The events follow only a successful submit, so clients do not read
// properties that never changed.
Status submitChanges(RDReportDocument& document, const HeldObjects& held, FormatCommands commands) {
  if (document.IsPrintFormatting()) return E_ACCESSDENIED;
  if (commands.empty()) return {};
  if (auto e = document.SubmitCommand(MakeFormatCommand(document, std::move(commands)))) return e;
  held.announceProperties();
  return {};
}

// ---- Lines and boxes

Status formatDrawings(CWnd* parent, RDReportDocument& document, const Objects& objects) {
  // To be made before the sheet opens; afterwards the plain pointers in objects may no longer be
  // valid.
  const HeldObjects held(objects);
  std::unique_ptr<VFormatBoxSheet> sheet;
  // The first object must be a line or a box, as the cast to a reference throws for anything else.
  if (auto* const line = dynamic_cast<RDLineObject*>(objects.front()))
    sheet = std::make_unique<VFormatBoxSheet>(parent, *line);
  else
    sheet = std::make_unique<VFormatBoxSheet>(parent, dynamic_cast<RDBoxObject&>(*objects.front()));
  if (sheet->DoModal() != IDOK) return {};
  FormatCommands commands;
  // Each drawing gets only what the user changed, and a command only if that alters it. If the
  // colour was set to red, a line that is red already is skipped and its different width is left
  // alone. Objects that are not drawings are passed over.
  for (const RDReportObject* const object : held.remaining())
    if (const auto* const drawing = dynamic_cast<const RDDrawingObject*>(object);
        drawing && GetChangedFormat(*drawing, sheet->GetFormatBefore(), sheet->GetFormat()) !=
                       GetDrawingFormat(*drawing))
      commands.push_back(std::make_unique<FormatDrawingCommand>(document, *drawing, sheet->GetFormatBefore(),
                                                                sheet->GetFormat()));
  return submitChanges(document, held, std::move(commands));
}

// ---- All others

bool areAll(const Objects& objects, bool (RDReportObject::*kind)() const) {
  return std::ranges::all_of(objects, [&](const RDReportObject* object) { return (object->*kind)(); });
}

// Fields of one class can share a page for their values: so all types of whole numbers are one class, and
// texts and memos another.
FieldType formatClassOf(const RDReportObject& field) {
  const FieldType type = field.GetFieldDefinition()->GetValueType();
  if (type < FieldType::Number) return FieldType::Int32s;
  return IsStringOrMemoType(type) ? FieldType::String : type;
}

// Every field is measured against the first, so a single field is alike.
SelectedValues valuesOf(const Objects& fields) {
  const bool alike = std::ranges::all_of(fields, [&](const RDReportObject* field) {
    return formatClassOf(*field) == formatClassOf(*fields.front());
  });
  return alike ? SelectedValues::Alike : SelectedValues::Mixed;
}

// Of objects of several kinds, the first may show a value or a text.
class MixedObjectsSheet : public VObjectPropertySheet {
 public:
  using VObjectPropertySheet::VObjectPropertySheet;
  void CollectChanges(FormatCommands& commands) const override {
    AddAllChanges(*object_, before_, sample_, commands);
  }
};

// The first object becomes the one that the sheet edits.
std::unique_ptr<VObjectPropertySheet> makeSheet(CWnd* parent, Objects& objects) {
  // The order of the tests matters. Fields alone are taken first, so a selection that reaches the
  // test for texts has at least one text in it. The sheets for pictures and subreports edit things
  // that only one object has, so two pictures get the mixed sheet.
  const bool isOne = objects.size() == 1;
  if (areAll(objects, &RDReportObject::IsFieldObject))
    return std::make_unique<VFieldObjectPropertySheet>(parent, dynamic_cast<RDFieldObject&>(*objects.front()),
                                                       isOne ? FormatTab::Value : FormatTab::Common,
                                                       valuesOf(objects));
  const auto showsText = [](const RDReportObject* object) {
    return object->IsFieldObject() || object->IsTextObject();
  };
  if (std::ranges::all_of(objects, showsText)) {
    // Brings the texts to the front and keeps the order otherwise: field A, text B, field C, text
    // D become B, D, A, C, and the sheet edits B. The caller's list is reordered, which
    // formatObjects counts on.
    std::stable_partition(objects.begin(), objects.end(),
                          [](auto* object) { return object->IsTextObject(); });
    return std::make_unique<VTextPropertySheet>(parent, dynamic_cast<RDTextObject&>(*objects.front()));
  }
  // A chart or a map fills its place, so nothing of it is cut or scaled.
  if (auto* const picture = dynamic_cast<RDGraphicObject*>(objects.front());
      picture && isOne && !picture->IsAnalysisObject())
    return std::make_unique<VPictureFormatSheet>(parent, *picture);
  if (auto* const subreport = dynamic_cast<RDSubreportObject*>(objects.front()); subreport && isOne)
    return std::make_unique<VSubreportPropertySheet>(parent, *subreport);
  return std::make_unique<MixedObjectsSheet>(parent, *objects.front());
}

// Takes its own copy of the list, as makeSheet may reorder it.
Status formatObjects(CWnd* parent, RDReportDocument& document, Objects objects) {
  const std::unique_ptr<VObjectPropertySheet> sheet = makeSheet(parent, objects);
  // Made after makeSheet, so that the proxies have the new order, and before the dialog. In the
  // old order, the first object left would not be the one that the sheet edits.
  const HeldObjects held(objects);
  if (sheet->DoModal() != IDOK) return {};
  const Objects remaining = held.remaining();
  // The sheet works on the first object, so without it there is nothing to collect from. The loss
  // of any other object only shortens the list.
  if (remaining.empty() || remaining.front() != objects.front()) return E_POINTER;
  FormatCommands commands;
  // This covers the first object, and the loop for the others therefore starts at 1.
  sheet->CollectChanges(commands);
  // The other selected objects may lack what the user has chosen, though the first one had it.
  for (size_t i = 1; i < remaining.size(); ++i)
    AddAllChanges(*remaining[i], sheet->GetSampleBefore(), sheet->GetSample(), commands);
  return submitChanges(document, held, std::move(commands));
}

// The selection of a text that is being edited.
Status formatSelectedText(CWnd* parent, RDReportDocument& document, RDTextObject& text) {
  const HeldObjects held({{&text}});
  VTextFormatSheet sheet(parent, text);
  if (sheet.DoModal() != IDOK || !sheet.GetResult()) return {};
  // The proxy is asked first, because text may be touched only if it still exists. It may also
  // have left editing while the sheet was open, and then it has no selection to format.
  if (held.remaining().empty() || !text.GetEngineDocument()) return E_POINTER;
  // This path does not go through submitChanges, so it tests for printing itself, before the sheet
  // applies anything to the text.
  if (document.IsPrintFormatting()) return E_ACCESSDENIED;
  std::unique_ptr<QMCommand> command = sheet.ApplyToTextObject();
  return command ? Status(document.ConfirmAndSubmitCommand(std::move(command))) : Status();
}

}  // namespace

Status RunFormatEditor(CWnd* parent, RDReportDocument& document, std::span<RDReportObject* const> selected) {
  if (selected.empty()) return {};
  // All of this must hold, or the text is formatted as a whole object like the rest.
  if (auto* const text = dynamic_cast<RDTextObject*>(selected.front());
      text && selected.size() == 1 && text->IsInEditHighlight() && text->GetEngineDocument())
    return formatSelectedText(parent, document, *text);
  const Objects objects(selected.begin(), selected.end());
  // The first object decides for all. If it is a line, other kinds in the selection stay as they
  // are; if it is a field, a line behind it goes through formatObjects with the others.
  return selected.front()->IsDrawingObject() ? formatDrawings(parent, document, objects)
                                             : formatObjects(parent, document, objects);
}

}  // namespace vr
