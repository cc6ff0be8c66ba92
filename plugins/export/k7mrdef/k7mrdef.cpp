// The design of a report as text for people: how it is sorted, its sections with their objects and the fields
// that these show, its subreports, and the text of all formulas. What lies within something else is indented.
#include <algorithm>
#include <cmath>

#include "framework/base/letters.h"
#include "framework/base/number_text.h"
#include "output/export/grid_api.h"
#include "platform/base/enum_size.h"
#include "platform/base/units.h"
#include "plugins/export/common/format_library.h"

namespace vr {
namespace {

namespace definitionText {
// Only the first number is given and the others count on from it, so SortedBy is 50449 and
// ChosenGroupsAre 50459. The order here must stay that of the resources.
enum : uint32_t {  // in the resources
  GroupsAre = 50448,
  SortedBy,
  IsDescending,
  ObjectAndPlace,
  SuppressedIf,
  Suppressed,
  LineKind,
  BoxKind,
  PictureKind,
  InInches,
  RecordsAre,
  ChosenGroupsAre,
};
}

constexpr uint16_t kDescending = 1;  // a VRSortDirection

// The report leaves texts null, and a std::string must not be made from a null pointer. Null and
// empty look the same from here on.
std::string given(const char* text) {
  return text ? text : "";
}

// The division is done in double, so 2160 twips come out as 1.5 inches and lose no fraction.
std::string inches(int32_t twips) {
  // With two decimals.
  return formatMessage(definitionText::InInches, {formatNumber(double(twips) / kTwipsPerInch, 2, true)})
      .value_or("");
}

std::string nameOf(const ExportAreaInfo& area, size_t section) {
  // The numbers of the areas' names, by ExportAreaKind. The footer of the report itself comes as
  // SubreportFooter, so both kinds of footers have one name.
  constexpr uint32_t kNames[] = {0, 1, 2, 3, 4, 7, 6, 7};
  // A new kind of area without an entry above stops the build here, instead of reading behind the
  // table.
  static_assert(std::size(kNames) == enumSize<ExportAreaKind>());
  // The table holds offsets from the first section name: kinds 5 and 7 both lead to sectionNames +
  // 7.
  const uint32_t text = textId::sectionNames + kNames[size_t(area.kind)];
  // Sections have letters only where an area has several. Otherwise the empty letter still fills
  // its place in the message.
  const std::string letter = area.sections.count > 1 ? lettersOf(uint32_t(section)) : "";
  // With a group, its number is the first argument and the letter the second; without one, the
  // letter comes first. The texts in the resources must fit this.
  std::string name =
      (area.group ? formatMessage(text, {area.group->number, letter}) : formatMessage(text, {letter}))
          .value_or("");
  // If nothing but blanks is found, npos + 1 wraps to 0 and the name becomes empty.
  return name.substr(0, name.find_last_not_of(' ') + 1);  // A name without a letter ends in a blank.
}

std::string kindOf(const ExportReportObjectInfo& object) {
  // The kinds of objects in the file, by ExportObjectKind.
  constexpr uint32_t kKinds[] = {
      textId::fieldElement,     definitionText::PictureKind, textId::textElement,
      definitionText::LineKind, definitionText::BoxKind,     textId::oleElement,
      textId::subreportElement, textId::crossTabElement,     textId::chartElement,
      textId::mapElement,       textId::olapElement,
  };
  // The table is indexed by the kind without a check, so it must have one entry for each.
  static_assert(std::size(kKinds) == enumSize<ExportObjectKind>());
  return resourceText(kKinds[size_t(object.kind)]);
}

// All the work happens in start(). Writing the report also fills formulas_, through take(),
// wherever a field is met; writeFormulas() lists them afterwards and so has to come last.
class Definition : public FormatJob {
 public:
  // Only a reference is kept, and formulas_ points to fields of the report, so the report must
  // outlive the writing.
  explicit Definition(const FormatJobRequest& request) : report_(request.report) {}

  void start() override {
    output_ = engineOutput(job(), /*file=*/0);
    writeReport(report_, given(report_.title));
    writeFormulas();
  }
  // Needs start() before it, since output_ is null until then.
  void finish() override { output_->finish(); }

 private:
  void writeLine(const std::string& text) {
    output_->write(std::string(indent_ * 2, ' '));
    output_->write(text);
    output_->write("\r\n");
  }
  // A text with lines of its own.
  void writeLines(std::string_view text) {
    // CR, LF and CR LF each end a line. "a\r\n\r\nb" gives "a", an empty line and "b". An end of
    // line at the very end adds no empty line, and an empty text writes nothing.
    while (!text.empty()) {
      const size_t end = std::min(text.find_first_of("\r\n"), text.size());
      writeLine(std::string(text.substr(0, end)));
      text.remove_prefix(end);
      // CR LF is tested first, or it would count as two ends. Behind the last line nothing is
      // left, so the minimum removes 0 characters there.
      text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<size_t>(text.size(), 1));
    }
  }

  // Also called by writeContent() for each subreport, at the indent reached by then. It leaves
  // indent_ as it found it, and the contents are indented even if there is no name.
  void writeReport(const ExportReportInfo& report, const std::string& name) {
    if (!name.empty()) writeLine(name);
    ++indent_;
    if (report.comments) writeLines(report.comments);
    if (report.recordSelection)
      writeLines(
          formatMessage(definitionText::RecordsAre, {given(report.recordSelection->formula)}).value_or(""));
    if (report.groupSelection)
      writeLines(formatMessage(definitionText::ChosenGroupsAre, {given(report.groupSelection->formula)})
                     .value_or(""));
    writeSorts(definitionText::GroupsAre, report.groupSorts);
    writeSorts(definitionText::SortedBy, report.recordSorts);
    for (const ExportAreaInfo* area : report.areas)
      for (uint32_t i = 0; i < area->sections.count; ++i) writeSection(*area, i);
    --indent_;
  }

  void writeSorts(uint32_t label, const ExportList<ExportSortKey>& keys) {
    std::string names;
    for (const ExportSortKey* key : keys) {
      // A key without a field is passed over; if no key has one, the line is left out entirely.
      if (!key->field) continue;
      // A formula may serve for sorting only and show nowhere in the sections, so it is noted here
      // too.
      take(*key->field);
      const std::string name = given(key->field->name);
      if (!names.empty()) names += ", ";
      names += key->direction == kDescending
                   ? formatMessage(definitionText::IsDescending, {name}).value_or("")
                   : name;
    }
    if (!names.empty()) writeLine(formatMessage(label, {names}).value_or(""));
  }

  void writeSection(const ExportAreaInfo& area, uint32_t number) {
    const ExportSectionInfo& section = *area.sections.items[number];
    writeLine(nameOf(area, number) +
              (area.group && area.group->field ? ": " + given(area.group->field->name) : ""));
    if (area.group && area.group->field) take(*area.group->field);
    ++indent_;
    writeCondition(area.format->shown);
    // Hidden for good means no formula and a false value. The section's own condition would then
    // add nothing, so it is left out; the objects are still listed. With a formula at the area,
    // both conditions can appear.
    const bool isAreaHidden = !area.format->shown.formula && !area.format->shown.value;
    if (!isAreaHidden) writeCondition(section.format->shown);
    for (const ExportReportObjectInfo* object : section.objects) writeObject(*object);
    --indent_;
  }

  // A formula goes before the fixed value, which is looked at only without one. What is simply
  // shown gets no line.
  void writeCondition(const ExportCondition& shown) {
    if (shown.formula)
      writeLines(formatMessage(definitionText::SuppressedIf, {shown.formula}).value_or(""));
    else if (!shown.value)
      writeLine(resourceText(definitionText::Suppressed));
  }

  void writeObject(const ExportReportObjectInfo& object) {
    writeLine(formatMessage(definitionText::ObjectAndPlace,
                            {kindOf(object), inches(object.left), inches(object.top), inches(object.width),
                             inches(object.height)})
                  .value_or(""));
    ++indent_;
    // Objects without details have only their line with kind and place, and perhaps a condition.
    if (object.details) writeContent(object);
    writeCondition(object.format->shown);
    --indent_;
  }

  void writeField(const ExportFieldInfo* field) {
    if (!field) return;
    take(*field);
    writeLine(given(field->name));
  }

  // The kind alone tells which type `details` points to, so each cast must stand under the test
  // for its own kind. Kinds without a branch add no content.
  void writeContent(const ExportReportObjectInfo& object) {
    using enum ExportObjectKind;
    if (object.kind == Field || object.kind == BlobField) {
      writeField(static_cast<const ExportFieldObject&>(*object.details).field);
    } else if (object.kind == Grid) {
      const auto& grid = static_cast<const ExportGridObject&>(*object.details);
      // Pointers are compared to find the first group. For an empty list the inner loop does not
      // run, so items[0] is not read.
      for (const ExportList<ExportGridGroupInfo>& groups : {grid.rowGroups, grid.columnGroups})
        for (const ExportGridGroupInfo* group : groups)
          // The first group stands for the grand total.
          if (group != groups.items[0]) writeField(group->field);
      for (const ExportFieldInfo* summary : grid.summarizedFields) writeField(summary);
    } else if (object.kind == Text) {
      for (const ExportParagraph* paragraph : static_cast<const ExportTextInfo&>(*object.details).paragraphs)
        writeLine(textOf(*paragraph));
    } else if (object.kind == Subreport) {
      const ExportReportInfo& report = *static_cast<const ExportSubreportObject&>(*object.details).report;
      // Comes back to writeReport(), so subreports nest to their depth, and their formulas join
      // the same list.
      writeReport(report, given(report.title));
    }
  }

  // "Total for {Customers.Name}"
  std::string textOf(const ExportParagraph& paragraph) {
    std::string text;
    for (const ExportTextElement* element : paragraph.elements) {
      // An element that claims to be a field but has none falls back to its own text.
      const ExportFieldInfo* field = element->isField && element->field ? element->field->field : nullptr;
      if (field) take(*field);
      text += field ? '{' + given(field->name) + '}' : given(element->text);
    }
    return text;
  }

  // ---- Formulas, once each

  void take(const ExportFieldInfo& field) {
    // Fields are compared by address, so two fields of the same name both stay. The list keeps the
    // order in which they were first met.
    if (field.formula && !std::ranges::count(formulas_, &field)) formulas_.push_back(&field);
    // A summary leads on to the field that it sums up, so a total of a formula field brings in
    // that formula even if the field itself is not shown.
    if (field.summarized) take(*field.summarized);
  }
  void writeFormulas() {
    if (formulas_.empty()) return;
    writeLine(resourceText(textId::formulasTable));
    for (const ExportFieldInfo* field : formulas_) {
      // Set outright, not counted up: names at 1 and formulas at 2, below the heading at 0. It is
      // not set back, as nothing is written afterwards.
      indent_ = 1;
      writeLine(given(field->name));
      indent_ = 2;
      // Not null, since take() admits only fields with a formula.
      writeLines(field->formula);
    }
  }

  const ExportReportInfo& report_;
  std::unique_ptr<FormatOutput> output_;
  std::vector<const ExportFieldInfo*> formulas_;
  size_t indent_ = 0;
};

}  // namespace

const FormatLibrary& formatLibrary() {
  static const FormatLibrary library({
      {0, textId::exportReportDefinition, "txt", "text/plain", ExportFeed::Design, makeFormatJob<Definition>},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
