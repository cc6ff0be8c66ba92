// The pictures of the tool bars. They stand below each other in tool_pictures.xpm, in this order.
#pragma once
#include "platform/window/image_list.h"

enum class ToolPicture : int8_t {
  None = -1,
  New,
  Open,
  Save,
  Print,
  Preview,
  Cut,
  Copy,
  Paste,
  Undo,
  Redo,
  Bold,
  Italic,
  Underline,
  AlignLeft,
  AlignCenter,
  AlignRight,
  Justify,
};

vr::CImageList toolPictures();
