// The names under which the XML export writes a report's parts. The report keeps those that are given out,
// sorted by their bytes.
#include "report/definition/xml_names.h"

#include "framework/app/message.h"
#include "platform/base/text.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Pairs with the areas that they use, then sections with their objects.
template <class VisitBand, class VisitObject>
void forEachPart(const RDReportDefinition& report, VisitBand visitBand, VisitObject visitObject) {
  for (auto& pair : report.GetAreaPairs()) {
    visitBand(*pair);
    visitBand(pair->GetHeaderArea());
    // A footer area without sections is passed over by everything that walks the parts here: it is
    // neither named, listed, bound nor cleared.
    if (!pair->GetFooterArea().GetSections().IsEmpty()) visitBand(pair->GetFooterArea());
  }
  for (RDSection* section : report.GetSections()) {
    visitBand(*section);
    for (auto& object : section->GetObjects()) visitObject(*object);
  }
}

// The report's own tag is not among those visited, so callers that need it handle it separately.
template <class Visit>
void forEachTag(const RDReportDefinition& report, Visit visit) {
  forEachPart(
      report, [&](auto& band) { visit(band.GetXmlTag()); },
      [&](RDReportObject& object) { visit(*object.GetXmlTag()); });
}

// A field object counts only if its field is known and binary; one without a field definition is
// taken to have text.
bool hasNoText(const RDReportObject& object) {
  const RDFieldDefinition* field = object.GetFieldDefinition();
  return object.IsDrawingObject() || object.IsOleObject() || object.IsAnalysisObject() ||
         object.IsBlobFieldObject() || (object.IsFieldObject() && field && field->IsBinary());
}

// Cuts at the first colon, then keeps only characters valid in XML names: "Page Header: a" becomes
// "PageHeader". Without a colon the whole text is used. The result may be empty.
std::string cleaned(std::string_view text) {
  text = text.substr(0, text.find(':'));
  std::string name;
  for (size_t at = 0; at < text.size();)
    if (const char32_t c = nextCharacter(text, at); IsXmlNameChar(c)) appendCharacter(name, c);
  return name;
}

}  // namespace

// Without a report the tag's name is answered as it stands, and nothing is listed. A name that is
// already there is kept. A fixed name is not made unique, so several parts may share it and have
// one entry in the list.
const std::string& nameXmlTag(RDXmlTag& tag, RDReportDefinition* report, std::string_view description,
                              std::string_view fixedName, bool suppressed) {
  if (!report) return tag.name;
  if (tag.name.empty()) {
    tag.name =
        report->settings.xmlNamesFromObjects ? MakeUniqueXmlName(*report, description, true) : fixedName;
    // Only adds suppression: a tag that was suppressed before stays so.
    tag.suppressed |= suppressed;
  }
  AddXmlName(*report, tag.name);
  return tag.name;
}

void AssignXmlNames(RDReportDefinition& report) {
  if (report.GetXmlTag().name.empty())
    report.GetXmlTag().name =
        report.settings.xmlNamesFromObjects ? resourceText(textId::reportElement) : "FormattedReport";
  forEachPart(
      report, [](auto& band) { band.GetXmlTagName(); },
      [&](RDReportObject& object) {
        RDXmlTag& tag = *object.GetXmlTag();
        // A name that is kept must still be listed, or a later part could be given the same one.
        if (tag.name.empty())
          object.AssignDefaultXmlName();
        else
          AddXmlName(report, tag.name);
        // Applies to objects with old names as well as to those just named.
        tag.suppressed |= hasNoText(object);
      });
}

void ClearXmlNames(RDReportDefinition& report) {
  // The list goes together with the tags, so that new names do not get numbers because of old
  // ones.
  report.xmlNames.clear();
  report.GetXmlTag().Clear();
  forEachTag(report, [](RDXmlTag& tag) { tag.Clear(); });
}

void BindXmlTags(RDReportDefinition& report) {
  report.GetXmlTag().ResolveAttributes(report);
  forEachTag(report, [&](RDXmlTag& tag) { tag.ResolveAttributes(report); });
}

void RegisterXmlNames(RDReportDefinition& report) {
  report.xmlNames.clear();
  forEachTag(report, [&](RDXmlTag& tag) { AddXmlName(report, tag.name); });
}

// The binary search relies on the order that AddXmlName keeps.
bool IsXmlNameFree(const RDReportDefinition& report, std::string_view name) {
  return !std::binary_search(report.xmlNames.begin(), report.xmlNames.end(), name);
}

bool AddXmlName(RDReportDefinition& report, std::string name) {
  // One search serves both ends: it finds an equal name, or the place where the new one keeps the
  // list sorted.
  const auto place = std::ranges::lower_bound(report.xmlNames, name);
  if (place != report.xmlNames.end() && *place == name) return false;
  report.xmlNames.insert(place, std::move(name));
  return true;
}

// A name that is taken gets a number. The search begins with the count of names that begin alike, since lower
// numbers are likely to be taken.
std::string MakeUniqueXmlName(const RDReportDefinition& report, std::string_view text, bool clean) {
  const std::string name = clean ? cleaned(text) : std::string(text);
  if (IsXmlNameFree(report, name)) return name;
  const auto first = std::ranges::lower_bound(report.xmlNames, name);
  // In byte order all names with this beginning stand together, starting at the name itself. With
  // "Text", "TextBox" and "Text_1" listed the count is 3, so "Text_3" is tried first. The result
  // is not listed here; the caller must add it.
  const auto last =
      std::partition_point(first, report.xmlNames.end(), [&](auto& used) { return used.starts_with(name); });
  for (auto number = last - first;; ++number)
    if (std::string numbered = name + "_" + std::to_string(number); IsXmlNameFree(report, numbered))
      return numbered;
}

}  // namespace vr
