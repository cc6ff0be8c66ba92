// Design aids on which edges of objects hang: a vertical guideline runs through the whole report, a
// horizontal one lies in a section. Their rulers own them.
//
//   269 { 268 { position, connections } space above, space below }   274 ...   270     horizontal
//   271 { 268 { position, connections } }                            274 ...   272     vertical
//   274 { 273 { section, place, two values, two edges, cell } }                        a connection
#pragma once
#include <array>
#include <optional>

#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class RDGuideline;
class RDReportDefinition;
class RDReportObject;
class RDRulerDefinition;
class RDSection;
struct FontMetrics;

inline constexpr int32_t kNoPosition = INT32_MIN;

// Nothing here hangs an object on the edge Fourth. A file may name it; then no object moves with it.
enum class HorizontalEdge : int32_t { Left, Right, Centre, Fourth };
enum class VerticalEdge : int32_t { Top, Bottom, Centre, Baseline };

// The guidelines on which an object hangs, by its edge.
struct GuidelinePositions {
  enum Edge { Left, HorizontalCentre, Fourth, Right, Top, VerticalCentre, Baseline, Bottom, kEdges };
  GuidelinePositions() { at.fill(kNoPosition); }
  std::array<int32_t, kEdges> at;
};

class RDConnection : public QMObject {
 public:
  RDReportDefinition* GetReportDefinition() const;
  virtual bool IsGuidelineConnection() const { return false; }
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&, RDSection*);  // without a section, the object may be anywhere
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode TransferEdges(QMArchive&);

  RDReportObject* object = nullptr;
  HorizontalEdge horizontalEdge = HorizontalEdge::Centre;
  VerticalEdge verticalEdge = VerticalEdge::Centre;
  int32_t firstValue = 0, secondValue = 0;  // only stored
};

// A connection belongs to its guideline. It ends with that, or with its object.
class RDGuidelineConnection : public RDConnection {
 public:
  ~RDGuidelineConnection() override;
  bool IsGuidelineConnection() const override { return true; }
  // Answers nothing if a file named an edge that does not exist.
  std::optional<GuidelinePositions::Edge> GetEdge() const;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode Load(QMTSLVStream&, RDGuideline&);
  ErrorCode SerializeEx(QMArchive&) override;

  RDGuideline* guideline = nullptr;
};

class RDGuideline : public QMObject {
 public:
  ~RDGuideline() override;

  virtual bool IsHorizontal() const { return false; }
  virtual bool IsVertical() const { return false; }
  RDRulerDefinition* GetOwner() const { return owner_; }
  void SetOwner(RDRulerDefinition* owner) { owner_ = owner; }
  RDReportDefinition* GetReportDefinition() const;
  RDSection* GetSection() const;  // null for a vertical one
  int32_t GetPosition() const { return position_; }
  void SetPosition(int32_t position) { position_ = position; }
  const QMOwnerArray<RDGuidelineConnection>& GetConnections() const { return connections_; }
  std::vector<RDReportObject*> GetObjects() const;
  void AddConnection(std::unique_ptr<RDGuidelineConnection>);  // Adds it to its object too.
  // The same, at a place among the connections, which are stored in their order. -1 appends.
  void InsertConnection(std::unique_ptr<RDGuidelineConnection>, int32_t index);
  void RemoveConnection(RDGuidelineConnection&);  // Deletes the connection.

  RDGuideline* GetPrevious() const;  // The nearest guideline before it by position.
  RDGuideline* GetNext() const;
  int32_t GetOffsetFrom() const;  // The distance from the previous guideline.
  int32_t AddOffset() const;      // The room that it and the previous guideline need between them.
  virtual int32_t GetSpaceAbove() const;
  virtual int32_t GetSpaceBelow() const;
  int32_t GetMinimumSpacing() const;  // the height of a line of text in the font of new fields
  static int32_t GetBottomBorderInset(const RDReportObject&);
  // A space of kNoPosition is what the guidelines ask for. An object whose font is changing is passed with
  // its new baseline.
  // Answers whether the guideline has moved to have these spaces.
  bool EnsureSpacing(int32_t above = kNoPosition, int32_t below = kNoPosition,
                     const RDReportObject* = nullptr, int32_t baseline = 0);
  // Moves the guideline to this distance from the previous one, and all that lies below it too.
  bool MoveTo(int32_t offset, const RDReportObject* = nullptr, int32_t baseline = 0);

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  // The owner must be set, and the objects loaded.
  virtual ErrorCode LoadFromStream(QMTSLVStream&) { return 0; }
  virtual ErrorCode WriteToArchive(QMArchive&);
  virtual ErrorCode ReadFromArchive(QMArchive&);
  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  // Writes the kind's record with these numbers behind the common ones, then the connections and the end
  // mark.
  ErrorCode saveRecords(QMTSLVStream&, uint16_t tag, std::initializer_list<int32_t> numbers);
  ErrorCode loadRecords(QMTSLVStream&, uint16_t tag, std::initializer_list<int32_t*> numbers);

 private:
  const FontMetrics* defaultFont() const;

  RDRulerDefinition* owner_ = nullptr;
  int32_t position_ = 0;
  QMOwnerArray<RDGuidelineConnection> connections_;
};

class RDHorizontalGuideline : public RDGuideline {
 public:
  bool IsHorizontal() const override { return true; }
  int32_t GetSpaceAbove() const override;
  int32_t GetSpaceBelow() const override;
  // Hangs a text or a field on the guideline by its baseline. `makeRoom` moves the guideline down first, if
  // there is too little room above it. Does nothing, and answers false, for other objects.
  bool AlignObject(RDReportObject&, bool makeRoom);
  // After baselines have changed: moves the guideline down to the lowest of them, and all that hangs on it by
  // a baseline with it.
  ErrorCode AlignBaselineObjects();

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode WriteToArchive(QMArchive&) override;
  ErrorCode ReadFromArchive(QMArchive&) override;
  ErrorCode SerializeEx(QMArchive&) override;

  int32_t fixedSpaceAbove = 0, fixedSpaceBelow = 0;  // 0 leaves as much space as its objects need.

 private:
  ErrorCode readSpaces(QMArchive&);
};

class RDVerticalGuideline : public RDGuideline {
 public:
  bool IsVertical() const override { return true; }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
};

}  // namespace vr
