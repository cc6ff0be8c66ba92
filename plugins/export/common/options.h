// The options of a format or a destination (options_api.h), as a client sets them or as a library encoded
// them:
//
//   plain     the block, with pointers to texts
//   encoded   the same block with kEncodedOptions in its size, and each text's offset in place of its
//             pointer; then the texts, each with its zero. A missing text has offset 0.
#pragma once
#include <cstddef>
#include <new>
#include <string_view>
#include <utility>
#include <vector>

#include "output/export/options_api.h"

namespace vr {

// What encoding has to know of a block. The offsets are those of its texts.
struct OptionsForm {
  uint32_t size;
  void (*setDefaults)(void*);
  std::vector<uint32_t> texts;
};

template <class Block>
OptionsForm optionsForm(std::vector<uint32_t> texts = {}) {
  return {sizeof(Block), [](void* place) { new (place) Block; }, std::move(texts)};
}

// A copy of options together with their texts. All answers hold as long as it lives.
class FormatOptions {
 public:
  FormatOptions() = default;
  // Takes either form; null gives the defaults. What an older client did not know counts as 0.
  FormatOptions(const OptionsForm&, const void* plainOrEncoded);

  template <class Block>
  const Block& as() const {
    return *reinterpret_cast<const Block*>(plain_.data());
  }
  const std::vector<std::byte>& encoded() const { return encoded_; }

 private:
  std::vector<std::byte> encoded_, plain_;
};

void decodeOptions(const OptionsForm&, void* encoded);  // In place. A plain block stays as it is.

}  // namespace vr
