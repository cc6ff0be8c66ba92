/*
 * Lets the user choose what an object links to, which is held either as a text in its format or as
 * a formula. OnInitDialog reads the stored state into now_ and before_; the radio buttons, typing
 * and browsing then change now_, and OnApply writes it to the format if it differs. Text and
 * formula exclude each other there, since a formula overrules the text. For that, replacedFormula_
 * remembers the formula as it was at the last change of the text, so that one written later is
 * kept. The functions at the end adapt a link to a field's value to other objects, and put the
 * page into a sheet of its own.
 */
#include "designer/format/objects/hyperlink_page.h"

#include "dialogs/format-pages.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/dialogs/typing.h"
#include "framework/options/options_store.h"
#include "platform/base/enum_size.h"
#include "platform/window/image_list.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/formats/highlighting.h"
#include "text_ids.h"

namespace vr {

namespace hyperlink_page {
using enum HyperlinkKind;

using enum hyperlinkPage::Id;

// What differs by the kind of hyperlink. Rows, and the texts of prompts and hints, have the order of
// HyperlinkKind.
struct KindRow {
  uint16_t radio;
  uint32_t prefix;  // what its texts begin with; 0: nothing
  const char* icon;
  bool typed, browsed, computed;  // whether the text can be typed, found by browsing, answered by a formula
};
// The position in this table is the value of the enum: rowOf looks up by it, and OnMessage turns
// the address of a row back into a kind.
constexpr KindRow kKinds[] = {
    {kWeb, textId::webPrefix, "16838", true, false, true},
    {kMail, textId::mailPrefix, "16837", true, false, true},
    {kFile, textId::filePrefix, "16836", true, true, true},
    {kReport, 0, "16385", true, true, false},
    {kFieldValue, 0, nullptr, false, false, false},
    {kNoHyperlink, 0, nullptr, false, false, false},
};
static_assert(std::size(kKinds) == enumSize<HyperlinkKind>());
const KindRow& rowOf(HyperlinkKind kind) {
  return kKinds[size_t(kind)];
}

std::string prefixOf(HyperlinkKind kind) {
  return rowOf(kind).prefix ? resourceText(rowOf(kind).prefix) : "";
}

// True when a kind was chosen but nothing was added after its prefix; OnApply then leaves the
// stored hyperlink alone.
bool isOnlyPrefix(std::string_view text) {
  return std::ranges::any_of(
      kKinds, [&](const KindRow& one) { return one.prefix && text == resourceText(one.prefix); });
}

// Answers Web, Mail or File only. What begins with none of the known prefixes counts as File, so a
// plain path does too.
HyperlinkKind kindOf(std::string_view text) {
  if (text.starts_with("http://") || text.starts_with("https://")) return Web;
  return text.starts_with(prefixOf(Mail)) ? Mail : File;
}

}  // namespace hyperlink_page

// Report is the preset that lasts: for other kinds OnInitDialog puts the stored choice in its
// place.
VHyperlinkPage::VHyperlinkPage(HyperlinkKind preset) : VFormatPage(hyperlink_page::kTemplate) {
  now_.kind = preset;
}

void VHyperlinkPage::Init(FormatSample& edited, const FormulaOwner& owner) {
  VFormatPage::Init(edited, owner);
  formulas_.Add(hyperlink_page::kFormula, edited.object, ObjectAttribute::Hyperlink, kTextAttribute);
  // The value of a field can serve as a hyperlink only if it is a text from the database. Once
  // this is true, shownField is not null.
  offersFieldValue_ = edited.field && owner.shownField && owner.shownField->IsDatabaseField() &&
                      edited.valueType == FieldType::String;
}

std::string VHyperlinkPage::fieldReference() const {
  const RDFieldDefinition* shown = formulas_.GetOwner().shownField;
  return shown ? shown->GetFormulaReference() : "";
}

VHyperlinkPage::Choice VHyperlinkPage::storedChoice() const {
  using namespace hyperlink_page;
  const std::string& text = format()->hyperlink;
  // The text is asked before the formula, so an object with both shows as the kind of its text.
  if (!text.empty()) return {kindOf(text), text};
  if (!format().HasFormula(ObjectAttribute::Hyperlink)) return {None};
  // What another formula will answer is not known, so it shows as the first kind.
  const RDFormulaFieldDefinition& formula = *format().GetFormula(ObjectAttribute::Hyperlink);
  if (!offersFieldValue_ || !LinksToFieldValue(formula, formulas_.GetOwner().shownField)) return {Web};
  // Recognises the shape that linkToFieldValue writes: the mail prefix as a quoted string at the
  // very start.
  return {FieldValue, fieldReference(), formula.GetFormulaText().starts_with('"' + prefixOf(Mail))};
}

std::string VHyperlinkPage::formulaText() const {
  const RDFormulaFieldDefinition* formula = format().GetFormula(ObjectAttribute::Hyperlink);
  return formula ? formula->GetFormulaText() : "";
}

bool VHyperlinkPage::OnInitDialog() {
  // Both start out equal, which lets OnApply see that nothing was changed.
  if (now_.kind != HyperlinkKind::Report) now_ = before_ = storedChoice();
  replacedFormula_ = formulaText();
  return FormatRowsPage::OnInitDialog();  // It shows no sample.
}

void VHyperlinkPage::DoDataExchange(CDataExchange& x) {
  using namespace hyperlink_page;
  VFormatPage::DoDataExchange(x);
  DDX_Text(x, kText, now_.text);
  DDX_Check(x, kIsMailAddress, now_.isMailAddress);
  // Saving reads no radio buttons, because choose keeps now_.kind up to date.
  if (x.save) return;
  for (const KindRow& one : kKinds) setChecked(one.radio, &one == &rowOf(now_.kind));
}

void VHyperlinkPage::UpdateControls() {
  using namespace hyperlink_page;
  VFormatPage::UpdateControls();
  // The page has two modes. Asking for a report leaves only that kind enabled; otherwise that kind
  // alone is disabled, apart from the field value, which has its own condition.
  const bool asksForReport = now_.kind == Report, isFieldValue = now_.kind == FieldValue;
  for (const HyperlinkKind kind : {Web, Mail, File, None}) enable(rowOf(kind).radio, !asksForReport);
  enable(rowOf(Report).radio, asksForReport);
  enable(rowOf(FieldValue).radio, offersFieldValue_);

  const KindRow& row = rowOf(now_.kind);
  enable(kText, row.typed);
  enable(kBrowse, row.browsed);
  enable(kFormula, row.computed);
  show(kBrowse, !isFieldValue);
  show(kFormula, !isFieldValue && formulas_.GetOwner().fields);
  show(kIsMailAddress, isFieldValue);

  setText(kPrompt, resourceText(textId::hyperlinkPrompts + uint32_t(now_.kind)));
  show(kPrompt, now_.kind != None);
  setText(kHint, resourceText(textId::hyperlinkHints + uint32_t(now_.kind)));
  // Kinds without an icon and icons that fail to load end the same way: the control is hidden.
  const std::optional<Bitmap> icon = row.icon ? LoadBitmap(row.icon, FileKind::Icon) : std::nullopt;
  if (icon) control<CStatic>(kIcon).SetBitmap(&*icon);
  show(kIcon, icon.has_value());
}

intptr_t VHyperlinkPage::OnMessage(const Msg& m) {
  using namespace hyperlink_page;
  for (const KindRow& one : kKinds) {
    if (m.key() != command(one.radio)) continue;
    choose(HyperlinkKind(&one - kKinds));
    return 0;
  }
  switch (m.key()) {
    case command(kBrowse): browse(); return 0;
    // Leaves the switch instead of returning, so that the base class also handles the change.
    case command(kText, EN_CHANGE): replacedFormula_ = formulaText(); break;
  }
  return VFormatPage::OnMessage(m);
}

void VHyperlinkPage::choose(HyperlinkKind kind) {
  using namespace hyperlink_page;
  // Choosing the same kind again would otherwise replace a typed address by the bare prefix.
  if (kind == now_.kind) return;
  // A formula that only named the field goes with that kind, and the object has no hyperlink for now. For
  // `None`, OnApply removes the formula.
  if (before_.kind == FieldValue && kind != None) {
    format().SetFormula(ObjectAttribute::Hyperlink, nullptr);
    before_ = {};
  }
  // Whatever was typed for the former kind is dropped, and the new text starts as the prefix or as
  // the reference to the field.
  now_ = {kind, kind == FieldValue ? fieldReference() : prefixOf(kind)};
  UpdateData(false);
  // Puts the caret behind the prefix, so that typing continues it.
  control<CEdit>(kText).SetSel(int(now_.text.size()), int(now_.text.size()));
}

void VHyperlinkPage::browse() {
  using namespace hyperlink_page;
  const uint32_t filter = now_.kind == File ? textId::htmlFilter : textId::openReportFilter;
  QMPreviewFileDialog dialog(/*open=*/true, {}, {}, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY,
                             resourceText(filter), this);
  dialog.initialFolder = GetExportDirectory();  // as for query files and pick lists
  if (dialog.DoModal() != IDOK) return;
  // A report has no prefix, so its text is the path alone.
  now_.text = prefixOf(now_.kind) + dialog.GetPathName();
  // A browsed file counts like typed text: the formula of this moment is the one that it replaces.
  replacedFormula_ = formulaText();
  UpdateData(false);
  typeInto(*this, kText);
}

bool VHyperlinkPage::OnApply() {
  using namespace hyperlink_page;
  // A formula may have been written since the page opened.
  const bool losesFormula = now_.kind == None && format().HasFormula(ObjectAttribute::Hyperlink);
  // A report's text is never written to the format here; it stays in now_.
  if ((now_ == before_ && !losesFormula) || now_.kind == Report) return VFormatPage::OnApply();
  if (now_.kind == FieldValue) {
    if (auto e = linkToFieldValue()) QMReportError(e, this);
  } else if (now_.kind == None) {
    format().SetFormula(ObjectAttribute::Hyperlink, nullptr);
    format().edit().hyperlink.clear();
  } else if (!now_.text.empty() && !isOnlyPrefix(now_.text)) {
    // An empty text or a bare prefix does not get here, so it removes neither the old text nor a
    // formula.
    format().edit().hyperlink = now_.text;
    // A formula would have the last word over this text, so it goes. One that was written after the text
    // stays.
    if (formulaText() == replacedFormula_) format().SetFormula(ObjectAttribute::Hyperlink, nullptr);
  }
  return VFormatPage::OnApply();
}

// Needs owner.fields and a shown field. The format changes only after the formula was made, so an
// error leaves the old hyperlink in place.
ErrorCode VHyperlinkPage::linkToFieldValue() {
  using namespace hyperlink_page;
  const FormulaOwner& owner = formulas_.GetOwner();
  // For a mail address the formula is the quoted prefix, an ampersand and the reference. The
  // reference must stay last, as LinksToFieldValue looks for it at the end.
  const std::string prefix = now_.isMailAddress ? '"' + prefixOf(Mail) + "\" & " : "";
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = CreateAttributeFormula(*owner.fields, prefix + fieldReference(), kTextAttribute,
                                      FormulaName::Hyperlink, owner.shownField, formula))
    return e;
  format().SetFormula(ObjectAttribute::Hyperlink, formula);
  format().edit().hyperlink.clear();
  return 0;
}

// ---- The values of several fields

bool LinksToFieldValue(const RDFormulaFieldDefinition& formula, const RDFieldDefinition* shown) {
  // Testing the end alone accepts the bare reference as well as one with a mail prefix before it.
  // Without a field the answer is false.
  return shown && formula.GetFormulaText().ends_with(shown->GetFormulaReference());
}

// Adapts a format that several objects share: a formula that names the first object's field is
// rebuilt for the field of this one.
void LinkToOwnValue(const RDReportObject& object, const RDFormulaFieldDefinition& formula,
                    RDReportObjectFormat& format) {
  const RDFieldDefinition* first = formula.GetCurrentFieldValueSource();
  RDFieldDefinition* own = object.GetFieldDefinition();
  // Formulas of another shape hold for each object as they are, and the first object already has
  // its own field.
  if (own == first || !LinksToFieldValue(formula, first)) return;
  // This object has no database text to link to, so it gets back the text and the formula it had
  // before.
  if (!own || !own->IsDatabaseField() || own->GetValueType() != FieldType::String) {
    const RDReportObjectFormat& before = *object.GetObjectFormat();
    format.edit().hyperlink = before->hyperlink;
    format.CopyFormula(ObjectAttribute::Hyperlink, before);
    return;
  }
  std::string text = formula.GetFormulaText();
  // Only the reference at the end is exchanged, so a mail prefix survives. The subtraction cannot
  // go below 0, since LinksToFieldValue has found the reference there.
  text.replace(text.size() - first->GetFormulaReference().size(), text.npos, own->GetFormulaReference());
  RDFormulaFieldDefinition* ownFormula = nullptr;
  QMThrowError(CreateAttributeFormula(object.GetReportDefinition()->GetFieldManager(), std::move(text),
                                      kTextAttribute, FormulaName::Hyperlink, own, ownFormula));
  format.SetFormula(ObjectAttribute::Hyperlink, ownFormula);
}

// ---- A report file

VHyperlinkSheet::VHyperlinkSheet(uint16_t caption, RDReportDocument& report, CWnd* parent)
    : QMPropertySheet(caption, parent) {
  ShowApplyButton(false);
  // The page works on a sample of the sheet, not on an object of the report. No shown field is
  // passed, so the field value is not on offer.
  page_.Init(sample_, {&report.GetReportDefinition()->GetFieldManager()});
  AddPage(page_);
}

}  // namespace vr
