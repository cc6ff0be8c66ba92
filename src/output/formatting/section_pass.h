// Formats the objects of one section for the current record, and decides what of it fits on the page.
#pragma once
#include "output/formatting/formatted_section.h"
#include "output/formatting/layouts.h"

namespace vr {

class PFFormattedPage;
class PFReportFormatter;

// What may happen to a section that does not fit.
enum class Overflow {
  Move,    // all of it goes to the next page
  Split,   // it goes on at the next page; what is kept together goes whole
  Forced,  // like Split, but the next page has no more room: some of it stays in any case
  Cut,     // the rest is lost: labels, page headers and footers
};

struct SectionRequest {
  RDSection& section;
  DSRecordReader& reader;
  Ref<const PFRecordState> record;
  PFFormattedSection::Options options;
  int32_t available;
  Overflow overflow;
  FormatMode mode;
  const PFFormattedPage* page = nullptr;  // with what stands there already
  const PFPageState* began = nullptr;  // the state of this page, when the section goes on from the one before
  int32_t columnLeft = 0, indent = 0;  // where it begins on the sheet, and within its column
  std::vector<int32_t> groupIndents;   // see PFFormattedSection
};

struct SectionResult {
  Ref<PFFormattedSection> section;  // Null if nothing of it is on this page.
  Ref<PFPageState> rest;            // The state of the next page, if the section goes on there.
  bool cutOff = false;              // Some of it is lost, by Overflow::Cut.
};

class SectionFormatPass {
 public:
  // A quarter of an inch: an object that may grow and begins further down is not cut, but moves to the next
  // page whole.
  static constexpr int32_t kMinimumSplitHeight = 360;
  SectionFormatPass(PFReportFormatter& formatter, PFFormatterObjectLists& lists, QMDrawContext& measuring)
      : formatter_(formatter), lists_(lists), measuring_(measuring) {}

  ErrorCode Run(const SectionRequest&, SectionResult&);
  // Forgets the page before: a page must come out the same whichever was formatted before it.
  void BeginPage(const PFPageState&, int32_t sheetWidth, const std::optional<FurtherSheets>&);

  bool placeholdersAllowed = false, pageCountIsKnown = false;  // both are handed on to the objects

 private:
  class Fitting;
  PFReportFormatter& formatter_;
  PFFormatterObjectLists& lists_;
  QMDrawContext& measuring_;
  const PFPageState* page_ = nullptr;
  int32_t sheetWidth_ = INT32_MAX;
  std::optional<FurtherSheets> furtherSheets_;
  Ref<PFPageState> spare_;  // A state for the next page, for objects that go on there.
  int32_t minimumSplitHeight_ = kMinimumSplitHeight;  // objects that begin above it may be cut
};

// Whether pages would leave the section out for the reader's record, if it is not to print when it is blank.
// Lays out nothing.
ErrorCode FindWhetherBlank(const RDSection&, DSRecordReader&, bool& blank);

}  // namespace vr
