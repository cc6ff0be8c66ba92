// Tries to put a section's objects above a line. One that cannot be cut there moves the line up to its top,
// and what then reaches below it is tried again, so that nothing is cut twice. What stands below an object
// that has grown moves down with it (section_parts.h), to the next page if there is no room.
#pragma once
#include "output/formatting/section_parts.h"
#include "output/formatting/section_pass.h"

namespace vr {

class RDDrawingObject;
struct PFSplitState;

class SectionFormatPass::Fitting {
 public:
  static constexpr int32_t kNoLimit = INT32_MAX / 2;  // a line that only tells whether the section is blank

  // Where the section is cut. What begins at `movedFrom` or below goes to the next page; closely set lines
  // above it may end a little lower.
  struct Line {
    int32_t y = 0, movedFrom = y;
  };

  // The offset is the section's height on earlier pages.
  Fitting(SectionFormatPass&, const SectionRequest&, const PFSectionLayout&, int32_t offset);

  // Answers the height above which objects may be cut: `height`, or more if an object that may grow begins
  // above it and is too high for the page by its design. Then what begins beside its first lines is cut with
  // it.
  int32_t raisedSplitHeight(int32_t height, int32_t available) const;
  ErrorCode tryAbove(Line);  // The members below tell what has come of it.
  // The line stays where it is: objects without room go to the next page one by one, with what stands below
  // them. Otherwise it moves up to the highest of them, and takes along what stands beside them.
  bool movesSingly = false;
  // Whether `highestLine` would cut an object that is kept together and has its room on the page.
  bool tearsObject() const;
  // Hands the objects over in drawing order, and notes in the next page's state, if there is one, what goes
  // on there.
  void finish(PFFormattedSection&, PFPageState* next);

  // ---- The last try
  int32_t bottom = 0;
  Line highestLine;
  bool carriesOver = false, blank = true;
  bool crossesLine = false;  // An object reached below the line in one of the tries.
  bool lacksRoom = false;    // The try failed: a grid or a subreport has no room to begin.
  // With `movesSingly`: objects have turned out to have no room when their formulas had run already. The next
  // try leaves them out from its beginning.
  bool isProvisional = false;

 private:
  struct Object {
    enum State : uint8_t {
      Elsewhere,   // An earlier page has printed it, or it makes no piece.
      AsDesigned,  // Only its size is wanted, and that does not vary.
      NextPage,    // With Overflow::Cut it is lost.
      Here,
    };
    State state = Elsewhere;
    bool isCut = false;
    bool mustStay = false;  // The next page would have no more room for it.
    bool waits = false;     // An earlier try has found no room for it, and all others stay where they are.
    // How much further down than in the design it stands. The page before has moved it by `least` already.
    int32_t least = 0, distance = 0;
    // How far it reached when it was formatted, which also counts while it waits for the next page.
    int32_t right = 0;
    std::unique_ptr<PFFormattedObject> piece;
    Ref<FLVariableValueSet> variables;  // as they were before its formulas, if those change any
  };

  FLVariableSnapshot* nextPage() const;
  bool needsOnlySize() const;
  Rect placeOf(size_t object) const;  // on this page, before it grows

  // ---- One try
  ErrorCode formatObjects(bool all);
  ErrorCode restoreVariables();
  bool staysAsItIs(const Object&) const;
  ErrorCode fit(size_t object, bool alsoAsDesigned = false);
  Object::State stateByDesign(const PFObjectLayout&, const Rect& place, bool alsoAsDesigned) const;
  ErrorCode format(Object&, const PFObjectLayout&, const PFSplitState*);
  ErrorCode keepAbove(Object&, std::unique_ptr<PFFormattedObject>);
  void moveOn(Object&, const PFFormattedObject&);
  void sumUp();
  bool leavesGap(size_t object) const;
  int32_t lineAbove(size_t object) const;

  // ---- What stands below an object that has grown
  ErrorCode moveBelowGrowth(bool& again);
  std::vector<SectionPart> listParts() const;  // the objects in their order, then lines and boxes
  void describe(const RDDrawingObject&, SectionPart&) const;
  ErrorCode cutGrowth(std::vector<SectionPart>&);
  bool moveTo(size_t object, int32_t distance);
  void takeDrawings(std::span<const SectionPart>);
  void keepRoomAtEnd(std::span<const SectionPart>);

  SectionFormatPass& pass_;
  const SectionRequest& request_;
  const PFSectionLayout& layout_;
  const int32_t offset_;
  int32_t line_ = kNoLimit, movedFrom_ = kNoLimit;  // those of the try
  std::vector<Object> objects_;
  std::vector<PFMove> drawings_;  // the lines and boxes that have moved
  bool hasGrown_ = false;
  Ref<FLVariableValueSet> before_;
};

}  // namespace vr
