/*
 * Gathers colours in an octree and reads a colour table from its leaves. Both forms of AddBitmap
 * feed AddColor, which walks down by one bit of each channel a level, adds to the leaf it reaches,
 * and calls ReduceTree while there are more than maxColours_ leaves. CreateNode and ReduceTree
 * keep leafCount_ and the lists in reducible_ in step with the tree. FillColourTable only reads,
 * and is meant to follow the last bitmap.
 */
#include "framework/picture/octree_quantizer.h"

#include <algorithm>
#include <utility>

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dib_layout.h"

namespace vr {
namespace {

// Every third pixel of every third row, beginning one further to the right each time.
template <class Visit>
void sample(int32_t width, int32_t height, Visit visit) {
  constexpr int32_t kStep = 3;
  for (int32_t row = 0; row < height; row += kStep)
    for (int32_t column = row / kStep % kStep; column < width; column += kStep) visit(row, column);
}

// The few bits of a channel in a pixel of 16 become its highest ones: 31 gives 248.
uint32_t colourOf(uint32_t pixel, const DibLayout& dib) {
  auto channel = [&](uint32_t mask) -> uint32_t {
    // An empty mask must stop here, as its 32 trailing zeros would be too far to shift.
    if (!mask) return 0;
    const int scale = dib.bits == 16 ? std::max(0, 8 - std::popcount(mask)) : 0;
    return uint8_t((pixel & mask) >> std::countr_zero(mask) << scale);
  };
  return channel(dib.masks[0]) << 16 | channel(dib.masks[1]) << 8 | channel(dib.masks[2]);
}

}  // namespace

struct OctreeQuantizer::OctreeNode {
  bool isLeaf = false;
  uint64_t pixelCount = 0, red = 0, green = 0, blue = 0;  // sums
  std::array<std::unique_ptr<OctreeNode>, 8> children;
  OctreeNode* nextReducible = nullptr;  // the next older inner node of its level
};

// Zero colours would keep AddColor reducing when only one leaf is left. More than 8 bits would
// overrun reducible_ and the 8 bits of a channel.
OctreeQuantizer::OctreeQuantizer(uint32_t maxColours, uint32_t colourBits)
    : maxColours_(std::max(maxColours, 1u)), colourBits_(std::clamp(colourBits, 1u, 8u)) {}
OctreeQuantizer::~OctreeQuantizer() = default;

// Drawings have long runs of one colour.
void OctreeQuantizer::AddBitmap(const Bitmap& bitmap) {
  for (int y = bitmap.height(); y-- > 0;) {
    const std::span row(bitmap.row(y), size_t(bitmap.width()));
    for (auto run = row.begin(); run != row.end();) {
      const auto end = std::find_if(run, row.end(), [&](uint32_t colour) { return colour != *run; });
      AddColor(*run, uint64_t(end - run));
      run = end;
    }
  }
}

bool OctreeQuantizer::AddBitmap(std::string_view packedDib) {
  auto dib = ReadDibHeader(packedDib);
  if (!dib || !dib->hasKnownForm()) return false;
  if (dib->topDown || !dib->width || !dib->height) return true;
  const Bytes rows(packedDib.substr(dib->rows));
  if (!dib->isReadable(rows.size())) return false;

  if (dib->bits <= 8) {
    const Bitmap bitmap = readDib(packedDib).value();
    for (int y = bitmap.height(); y-- > 0;)
      for (int x = 0; x < bitmap.width(); ++x) AddColor(bitmap.row(y)[x]);
    return true;
  }
  const int pixelSize = dib->bits / 8;
  sample(dib->width, dib->height, [&](int32_t row, int32_t column) {
    AddColor(colourOf(rows.u(size_t(row) * dib->stride + size_t(column * pixelSize), pixelSize), *dib));
  });
  return true;
}

void OctreeQuantizer::AddColor(uint32_t colour, uint64_t pixels) {
  const uint8_t red = uint8_t(colour >> 16), green = uint8_t(colour >> 8), blue = uint8_t(colour);
  if (!root_) root_ = CreateNode(0);
  OctreeNode* node = root_.get();
  for (uint32_t level = 0; !node->isLeaf; ++level) {
    const uint32_t shift = 7 - level;
    // The red, green and blue bits form the child's number: 0xFF8000 goes to child 6 at the root
    // (1, 1, 0) and to child 4 below it (1, 0, 0).
    auto& child = node->children[(red >> shift & 1) << 2 | (green >> shift & 1) << 1 | (blue >> shift & 1)];
    if (!child) child = CreateNode(level + 1);
    node = child.get();
  }
  // The sums come before any reduction, which may delete this very leaf after handing them to its
  // parent.
  node->pixelCount += pixels;
  node->red += red * pixels;
  node->green += green * pixels;
  node->blue += blue * pixels;
  while (leafCount_ > maxColours_) ReduceTree();
}

std::unique_ptr<OctreeQuantizer::OctreeNode> OctreeQuantizer::CreateNode(uint32_t level) {
  auto node = std::make_unique<OctreeNode>();
  node->isLeaf = level == colourBits_;
  if (node->isLeaf)
    ++leafCount_;
  else
    node->nextReducible = std::exchange(reducible_[level], node.get());
  return node;
}

void OctreeQuantizer::ReduceTree() {
  // Below the deepest level that still has inner nodes there are only leaves, so the children's
  // sums are complete and no list points at a child that is deleted. Three children make the count
  // fall by two, but an only child leaves it as it was, which is why AddColor loops.
  uint32_t level = colourBits_ - 1;
  while (level > 0 && !reducible_[level]) --level;
  OctreeNode& node = *reducible_[level];
  reducible_[level] = node.nextReducible;
  for (auto& child : node.children) {
    if (!child) continue;
    node.pixelCount += child->pixelCount;
    node.red += child->red;
    node.green += child->green;
    node.blue += child->blue;
    child.reset();
    --leafCount_;
  }
  node.isLeaf = true;
  ++leafCount_;
}

void OctreeQuantizer::FillColourTable(std::span<uint32_t> table) const {
  if (root_) GetPaletteColors(*root_, table);
}

void OctreeQuantizer::GetPaletteColors(const OctreeNode& node, std::span<uint32_t>& rest) {
  for (auto& child : node.children)
    if (child) GetPaletteColors(*child, rest);
  // A table shorter than the number of leaves takes the first ones in tree order and drops the
  // rest.
  if (!node.isLeaf || rest.empty()) return;
  // This is not zero, since a leaf is made only to receive pixels. The averages round down: reds
  // of 10 and 21 give 15.
  const uint64_t count = node.pixelCount;
  rest.front() = uint32_t(node.red / count << 16 | node.green / count << 8 | node.blue / count);
  rest = rest.subspan(1);
}

}  // namespace vr
