/*
 * Puts new objects into a report. Most insert functions find out a size and begin an Outline,
 * which carries a rectangle of that size to a click; lines and boxes begin a Drawing, which spans
 * two points. Both gestures keep only coordinates until finish, which looks up the section there
 * and edits the report within Surface::insert. FieldDrops leads a field from another window down
 * the same path by passing the moves and the drop on to the surface as mouse events, unless the
 * field goes into a text that is being edited.
 */
#include "designer/surface/inserting.h"

#include <algorithm>

#include "client/DReport.h"
#include "client/DSection.h"
#include "designer/surface/outline.h"
#include "designer/surface/surface.h"

using namespace vr;
using client::DReport;
using client::DSection;

namespace {

int32_t windowOf(const Surface& surface) {  // for dialogs
  // The cast loses nothing: window handles have only 32 significant bits, even in 64-bit Windows.
  return int32_t(surface.GetTopLevelParent()->handle());
}

// ---- Placed by a click

struct Insertion {
  Size size;
  // Runs within Surface::insert, with the section that was hit and the point in it.
  std::function<void(const DSection&, Point)> insert;
  std::function<void()> cancel = {};  // what was made for it
  bool isWritten = false;             // The user types its text at once.
};

// An object of known size that follows the mouse. Until the first move there is no corner, and
// then nothing is drawn or inserted.
class Outline : public Gesture {
 public:
  Outline(Surface& surface, Insertion insertion) : surface_(surface), insertion_(std::move(insertion)) {
    surface_.SetCursor(CursorKind::Cross);
  }

  void moveTo(Point to, uintptr_t) override {
    const Point corner = surface_.cornerFor(insertion_.size, to);
    // Only the lower side is limited here, so a corner that is already higher stays where
    // cornerFor has put it.
    corner_ = Point{corner.x, std::min(corner.y, lowestIn(surface_.bands().bandAt(to.y)))};
  }

  void finish() override {
    const std::optional<Place> place = corner_ ? surface_.bands().placeAt(*corner_) : std::optional<Place>();
    // Without a corner or a section under it the click counts as a cancel, so that the report also
    // lets go of what it may keep for this object.
    if (!place) return cancel();
    // Taken before the insertion, which may make a section grow and so shift what is on the
    // screen.
    const Rect outline = pixels();
    const Point middle{(outline.left + outline.right) / 2, (outline.top + outline.bottom) / 2};
    surface_.noteClick(middle);
    surface_.insert([&] { insertion_.insert(place->section.as<DSection>(), place->at); });
    // The new object is found by way of the selection. If that does not yield a single object, no
    // editing starts.
    const client::ReportObject placed = surface_.selection.only();
    if (insertion_.isWritten && placed) surface_.editText(placed, middle);
  }
  void cancel() override {
    if (insertion_.cancel) insertion_.cancel();
  }
  const char* hint() const override { return "Click where it is to stand. Escape leaves it out."; }

  void draw(CDC& dc) const override {
    if (corner_) drawOutline(dc, pixels());
  }
  Rect bounds() const override { return corner_ ? pixels().inflated(1, 1) : Rect(); }

 private:
  // The lowest place for the object's upper edge at which it still ends within the section. Only an object
  // that is higher than the section makes it grow.
  int32_t lowestIn(const Band* band) {
    // No section is there to set a limit. Whether the place will do is decided in finish.
    if (!band) return Bands::kFar;
    const ViewOptions& options = surface_.bands().options();
    // At least 1, because the next line divides by it.
    const int32_t step = options.snaps ? std::max(options.gridSize, 1) : 1;
    // The division rounds down to a whole step from the section's top. With a top of 1000, a
    // height of 500, an object 300 high and a grid of 120, 200 / 120 * 120 is 120, so the limit is
    // 1120. An object higher than its section gets 0, and begins at the top.
    return band->top + std::max(band->height - insertion_.size.cy, 0) / step * step;
  }
  // Needs a corner: callers test corner_ first.
  Rect pixels() const {
    return surface_.pixelsOf(Rect{0, 0, insertion_.size.cx, insertion_.size.cy}.moved(*corner_));
  }

  Surface& surface_;
  const Insertion insertion_;
  std::optional<Point> corner_;  // Nothing: the mouse is not there yet.
};

void place(Surface& surface, Insertion insertion) {
  surface.begin(std::make_unique<Outline>(surface, std::move(insertion)));
}

// Calls one of the report's measuring methods, which writes width and height into its last two
// arguments. What comes before them, such as a field or a type, is passed on from `kind`.
template <class Measure, class... Kind>
Size sizeOf(const Surface& surface, Measure measure, const Kind&... kind) {
  Size size;
  (surface.design().*measure)(kind..., size.cx, size.cy);
  return size;
}

// The report keeps what was chosen until it has its place.
void placeKept(Surface& surface, Size size) {
  // insertOleObject is told only the place, since the report itself has the object. So a gesture
  // that ends without inserting must call cancelInsertOleObject.
  place(surface, {.size = size,
                  .insert = [](const DSection& section, Point at) { section.insertOleObject(at.x, at.y); },
                  .cancel =
                      [design = surface.design()] {
                        design.cancelInsertOleObject();
                      }});
}

// ---- Drawn by a drag

using Insert = void (DSection::*)(int32_t topX, int32_t topY, int32_t bottomX, int32_t bottomY,
                                  const client::Section& end) const;

// A line or a box between the point of the press and the mouse. Both ends are on the paper, and
// they may lie in different sections.
class Drawing : public Gesture {
 public:
  enum Kind { Line, Box };
  Drawing(Surface& surface, Kind kind) : surface_(surface), kind_(kind) {
    surface_.SetCursor(CursorKind::Cross);
  }

  // Both ends start at one point, so a press and release without a move inserts nothing.
  void press(Point from, uintptr_t) override { from_ = to_ = onPaper(from); }

  // A line is level or upright.
  void moveTo(Point to, uintptr_t) override {
    if (!from_) return;
    to_ = onPaper(to);
    if (kind_ == Box) return;
    // The longer way decides: 500 across and 120 down gives a level line, whose end takes the y of
    // its start. Equal ways give a level one, too.
    const bool isLevel = std::abs(to_.x - from_->x) >= std::abs(to_.y - from_->y);
    (isLevel ? to_.y : to_.x) = isLevel ? from_->y : from_->x;
  }

  void place(Point at) override {
    // The keyboard has no drag, so this plays one: an inch across and a third of an inch down. A
    // line becomes level by it, and near the paper's edge the object turns out smaller.
    constexpr Point kFirstSize{1440, 480};  // twips
    press(at, 0);
    moveTo(at + kFirstSize, 0);
  }

  void finish() override {
    if (!from_ || *from_ == to_) return;
    // Normalized, so the drag may go up or to the left: from 900, 600 to 300, 200 gives the box
    // 300, 200, 900, 600.
    const Rect area = box();
    const Span span = surface_.bands().spanOf(area);
    const Insert insert = kind_ == Line ? &DSection::insertLineObject : &DSection::insertBoxObject;
    // The section of the upper left corner does the inserting and is told the section where the
    // object ends. Each point counts within its own section.
    surface_.insert([&] {
      (span.start.section.as<DSection>().*insert)(span.start.at.x, span.start.at.y, span.end.at.x,
                                                  span.end.at.y, span.end.section);
    });
  }
  const char* hint() const override { return "Drag from one end to the other. Escape leaves it out."; }

  void draw(CDC& dc) const override {
    if (from_) drawOutline(dc, surface_.pixelsOf(box()));
  }
  Rect bounds() const override { return from_ ? surface_.pixelsOf(box()).inflated(1, 1) : Rect(); }

 private:
  // A drag that leaves the paper goes on along its edge.
  Point onPaper(Point at) const {
    const Size paper = surface_.bands().size();
    return surface_.snapped({std::clamp(at.x, 0, paper.cx), std::clamp(at.y, 0, paper.cy)});
  }
  Rect box() const { return Rect{from_->x, from_->y, to_.x, to_.y}.normalized(); }

  Surface& surface_;
  const Kind kind_;
  std::optional<Point> from_;  // Nothing: the button is yet to be pressed.
  Point to_;
};

}  // namespace

// ---- What can be inserted

static void placeField(Surface& surface, const DraggedField& dragged) {
  if (dragged.special)
    return place(surface, {.size = sizeOf(surface, &DReport::getSpecialVarDefaultSize, *dragged.special),
                           .insert = [type = *dragged.special](const DSection& section, Point at) {
                             section.insertSpecialVarObject(type, at.x, at.y);
                           }});
  // The field is captured by value, because the click comes after this function has returned, and
  // OnDrop empties field_ before it lets the gesture finish.
  place(surface, {.size = sizeOf(surface, &DReport::getFieldDefaultSize, dragged.field),
                  .insert = [field = dragged.field](const DSection& section, Point at) {
                    section.insertFieldObject(field, at.x, at.y);
                  }});
}

// While a text is being edited the field goes into it at once, and no gesture begins.
void insertField(Surface& surface, const DraggedField& dragged) {
  if (surface.text)
    surface.text->insert(dragged);
  else
    placeField(surface, dragged);
}

void insertUnboundField(Surface& surface, VRFieldValueType type) {
  place(surface, {.size = sizeOf(surface, &DReport::getUnboundFieldDefaultSize, type),
                  .insert = [type](const DSection& section, Point at) {
                    section.insertUnboundField(at.x, at.y, type);
                  }});
}

void insertText(Surface& surface) {
  place(surface, {.size = sizeOf(surface, &DReport::getTextObjectDefaultSize),
                  .insert = [](const DSection& section, Point at) { section.insertTextObject(at.x, at.y); },
                  .isWritten = true});
}

// An object that still waits for its place is dropped before the next one is chosen: the report keeps only
// one, and cancelling the former would drop the new one.
void insertPicture(Surface& surface) {
  surface.giveUp();
  Size size;
  bool isCancelled = false;
  surface.design().getPictureSize(windowOf(surface), size.cx, size.cy, isCancelled);
  // A cancelled dialog begins no gesture.
  if (!isCancelled) placeKept(surface, size);
}

void insertOleObject(Surface& surface) {
  surface.giveUp();
  Size size;
  bool isCancelled = false;
  surface.design().getOleSize(size.cx, size.cy, isCancelled);
  if (!isCancelled) placeKept(surface, size);
}

void insertCrossTab(Surface& surface) {
  place(surface, {.size = sizeOf(surface, &DReport::getCrossTabDefaultSize),
                  .insert = [window = windowOf(surface)](const DSection& section, Point at) {
                    // Checked only now, since the section is not known before the click. The throw
                    // comes before the report is touched.
                    if (!section.canInsertSummaryField())
                      throw client::Failure(E_INVALIDARG,
                                            "A cross-tab stands in a header or footer of the report or of a "
                                            "group. Choose one of these sections.");
                    section.insertCrossTab(window, at.x, at.y);
                  }});
}

void insertSubreport(Surface& surface, const client::Object& components) {
  place(surface, {.size = sizeOf(surface, &DReport::getSubreportDefaultSize),
                  .insert = [window = windowOf(surface), components](const DSection& section, Point at) {
                    // {}: this host's project has no report designers.
                    section.insertSubreport(window, at.x, at.y, {}, components);
                  }});
}

// This kind of hyperlink is a subreport on demand: pages show its name, and a click opens it.
void insertHyperlink(Surface& surface) {
  place(surface, {.size = sizeOf(surface, &DReport::getSubreportDefaultSize),
                  .insert = [window = windowOf(surface)](const DSection& section, Point at) {
                    section.insertHyperLinks(window, at.x, at.y);
                  }});
}

void insertLine(Surface& surface) {
  surface.begin(std::make_unique<Drawing>(surface, Drawing::Line));
}
void insertBox(Surface& surface) {
  surface.begin(std::make_unique<Drawing>(surface, Drawing::Box));
}

// ---- Fields from another window

FieldDrops::FieldDrops(Surface& surface,
                       std::function<std::optional<DraggedField>(const DataObject&)> fieldIn)
    : surface_(surface), fieldIn_(std::move(fieldIn)) {
  // The surface must outlive this object, because the destructor uses it to end the registration.
  registerDropTarget(surface_, this);
}
FieldDrops::~FieldDrops() {
  registerDropTarget(surface_, nullptr);
}

bool FieldDrops::isOverText(Point pixel) const {
  return field_ && surface_.text && surface_.text->contains(pixel);
}

DropEffect FieldDrops::OnDragEnter(const DataObject& data, uint32_t keys, Point pixel) {
  // The data are read once for each drag. OnDragOver relies on field_ and ignores the data it
  // gets.
  field_ = fieldIn_(data);
  return OnDragOver(data, keys, pixel);
}
// In a text the caret shows where the field would go, elsewhere its outline.
DropEffect FieldDrops::OnDragOver(const DataObject&, uint32_t, Point pixel) {
  if (!field_) return DropNone;
  const bool isInText = isOverText(pixel);
  // Drops the outline that was begun outside the text. It begins anew once the mouse leaves the
  // text.
  if (isInText) surface_.giveUp();
  // False if something in here has failed, for example measuring the field.
  const bool isPossible = surface_.host.run([&] {
    if (isInText)
      surface_.text->aim(pixel);
    else if (!surface_.isDragging())
      placeField(surface_, *field_);
  });
  if (!isPossible) field_.reset();  // Else the same message would come with each move.
  // The drag's own loop has the mouse, so the surface gets the move from here, as if the left
  // button were held. This is what moves the outline.
  if (isPossible && !isInText) surface_.onMove(pixel, MK_LBUTTON);
  return isPossible ? DropCopy : DropNone;
}
void FieldDrops::OnDragLeave() {
  field_.reset();
  surface_.giveUp();
}
bool FieldDrops::OnDrop(const DataObject&, DropEffect, Point pixel) {
  // Must come before field_ is emptied, because isOverText is false without a field.
  const bool isInText = isOverText(pixel);
  const std::optional<DraggedField> field = std::exchange(field_, {});
  if (isInText) return surface_.host.run([&] { surface_.text->insert(*field); });
  // No outline has begun, so there is nothing to place.
  if (!surface_.isDragging()) return false;
  // Finishes the outline at its last place, as the release of the button does after a drag on the
  // surface.
  surface_.onRelease(pixel, 0);
  return true;
}
