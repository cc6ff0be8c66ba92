// Finds a short colour table for bitmaps. Colours are filed in a tree whose levels split red, green and blue
// by one bit each. When there are too many leaves, the newest of the deepest inner nodes swallows its
// children. In the end each leaf is the average of the colours that it gathered.
#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

namespace vr {

class Bitmap;

class OctreeQuantizer {
 public:
  OctreeQuantizer(uint32_t maxColours, uint32_t colourBits);  // at least 1; 1 to 8
  ~OctreeQuantizer();

  // The table covers all bitmaps that were added. Each pixel counts, so that a thin line keeps its colour.
  void AddBitmap(const Bitmap&);
  // Looks at one pixel in nine if they have more than 8 bits. False for an unknown depth, or a damaged
  // bitmap. A bitmap that is empty or runs from the top adds nothing, and answers true all the same: no
  // reason is known, but a test holds it. Nothing here calls this form.
  bool AddBitmap(std::string_view packedDib);

  uint32_t GetCount() const { return leafCount_; }
  void FillColourTable(std::span<uint32_t> table) const;  // GetCount entries, 0x00RRGGBB

 private:
  struct OctreeNode;
  void AddColor(uint32_t colour, uint64_t pixels = 1);
  std::unique_ptr<OctreeNode> CreateNode(uint32_t level);
  void ReduceTree();
  static void GetPaletteColors(const OctreeNode&, std::span<uint32_t>& rest);

  std::unique_ptr<OctreeNode> root_;
  uint32_t leafCount_ = 0;
  std::array<OctreeNode*, 8> reducible_{};  // the newest inner node of each level
  uint32_t maxColours_, colourBits_;
};

}  // namespace vr
