// The sections of a report as the Section Expert edits them: copies of their options, and a note of each
// thing that was done to them. The report stays as it is until FormatSectionsCommand gets all of it.
//
// An area with one section is one line of the list, and both are edited together. Otherwise the area has a
// line of its own above those of its sections.
#pragma once
#include "report/commands/sections/format_sections.h"

namespace vr {

class EditedSections {
 public:
  // Lists the areas in the order in which they print, but the page footer before the report footer. The line
  // of `current` becomes the current one, or else the first.
  EditedSections(const RDReportDefinition&, const RDSection* current);

  // ---- The lines
  std::vector<std::string> GetLineTexts() const;
  int GetCurrentLine() const;
  void SetCurrentLine(int);

  // ---- The current line
  RDSectionOptions& GetOptions() const;
  bool IsAreaHeading() const;
  bool IsCombined() const { return bool(area().both); }
  bool IsSection() const { return !IsAreaHeading() && !IsCombined(); }
  bool IsDetailArea() const;  // the details as a whole, which may stand in several columns

  // ---- Changes. The new or moved section, or what is left, becomes the current line.
  void Insert();  // below the current section, or as the first one below a heading
  bool CanDelete() const { return IsSection(); }
  void Delete();
  bool CanMoveUp() const { return IsSection() && section_ > 0; }
  void MoveUp() { move(SectionAction::Kind::MoveUp, -1); }
  bool CanMoveDown() const { return IsSection() && section_ + 1 < int32_t(area().sections.size()); }
  void MoveDown() { move(SectionAction::Kind::MoveDown, 1); }
  bool CanMerge() const { return CanMoveDown(); }
  void Merge();  // with the section below

  // Hands over what was done, and the options that differ from what the report has by then.
  void TakeChanges(SectionFormatting&);

 private:
  struct Options {
    std::unique_ptr<RDSectionOptions> edited;
    std::unique_ptr<RDSectionOptions> inReport;  // once all actions are done
  };
  struct Area {
    const RDArea* area;
    Options heading;
    std::vector<Options> sections;
    std::unique_ptr<RDSectionOptions> both;  // only while there is one section
  };
  struct Line {
    size_t area;
    int32_t section;  // -1: the area's heading
  };

  static Options copyOf(const RDSectionOptions&);
  static std::string textOf(const Area&, int32_t section);
  std::vector<Line> lines() const;
  Area& area() { return areas_[area_]; }
  const Area& area() const { return areas_[area_]; }
  void note(SectionAction::Kind, int32_t place);
  void move(SectionAction::Kind, int32_t by);
  void combine();
  void split();

  std::vector<Area> areas_;
  std::vector<SectionAction> actions_;
  size_t area_ = 0;
  int32_t section_ = 0;
};

}  // namespace vr
