// Where things stand on the surface: the report's sections, one below the other without gaps, and their
// objects as they were drawn last. All lengths are twips, from the corner of the first band or of a section.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "client/DReportObject.h"
#include "client/Report.h"
#include "designer/surface/changes.h"

// What the user has chosen. `showsFields` is for the tree of fields beside the design.
struct ViewOptions {
  bool showsRuler = true, showsGrid = false, snaps = true, showsFields = true, showsHidden = true;
  int32_t gridSize = 120;
};
ViewOptions optionsOf(const vr::client::Report&);

struct Place {
  vr::client::Section section;
  vr::Point at;
};

struct Span {  // of a line or a box
  Place start, end;
};

struct PlacedObject {
  vr::client::ReportObject object;
  vr::client::DReportObject design;
  vr::Rect box;  // with border and shadow, in its section
  size_t band = 0;
  enum Layer : uint8_t { Boxes, Lines, Others } layer = Others;  // from the back to the front
  size_t order = 0;                                              // within its section
};

struct Band {
  vr::client::Section section;
  std::string description, shortDescription;  // for its tip, and for the gutter beside it
  vr::Color ground{};
  bool isHidden = false;
  int32_t top = 0, height = 0;
  int32_t bottom() const { return top + height; }

  // The section's objects by where they stand: `rows` divides the section into strips of kRow twips, and an
  // object is in each strip that it touches. So a repaint finds its objects without a walk over all. The last
  // row has all that lies lower.
  static constexpr int32_t kRow = 500, kMostRows = 200;
  std::vector<std::vector<const PlacedObject*>> rows;
};

class Bands {
 public:
  static constexpr int32_t kFar = 0x10000000;  // beyond all that a report has

  explicit Bands(const vr::client::Report&);
  Bands(const Bands&) = delete;

  // Follows a change, and answers what must be painted anew. Nothing (not an empty list): this cannot follow
  // it, and the report must be read again when it is done with the change.
  std::optional<std::vector<vr::Rect>> apply(const Change&);

  const ViewOptions& options() const { return options_; }
  std::span<const Band> all() const { return bands_; }
  vr::Size size() const;                // of the paper
  vr::Size reach() const;               // with what lies beside it, as after a change to a narrower one
  const Band* bandAt(int32_t y) const;  // below the last one: the last one; null: there is none
  const Band* bandOf(const vr::client::Section&) const;       // null: it is not shown
  const Band* bandOf(const vr::client::ReportObject&) const;  // null also when it is gone
  std::optional<Place> placeAt(vr::Point) const;
  Span spanOf(const vr::Rect&) const;  // of a line or box that fills the rectangle; needs at least one band

  vr::Rect boxOf(const vr::client::ReportObject&) const;      // empty: it is not shown
  vr::Rect contentOf(const vr::client::ReportObject&) const;  // of a line or a box: between its ends
  vr::client::ReportObject objectAt(vr::Point) const;         // the topmost; of a grid rather what it holds
  vr::client::ReportObject drawerOf(const vr::client::ReportObject&) const;  // itself, or the grid around it
  std::vector<const PlacedObject*> objectsIn(std::span<const vr::Rect>) const;  // in the order of drawing

 private:
  void readObjects(size_t band);
  void forget(const PlacedObject&);
  void follow(const PlacedObject&) const;  // tells the report how high a line or a box is by now
  void place(PlacedObject&);               // measures it, and puts it into its rows
  void stack();                            // the tops of the bands
  vr::Rect onSurface(const PlacedObject&) const;
  std::vector<vr::Rect> applyHeight(const Change&);
  std::vector<vr::Rect> followGuidelines();
  std::vector<vr::Rect> applyToObject(const Change&);

  ViewOptions options_;
  std::vector<Band> bands_;
  std::unordered_map<const void*, PlacedObject> objects_;  // by the interface that their handles hold
};
