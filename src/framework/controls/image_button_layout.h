// Where an image button has its picture, label and edges.
#pragma once
#include "framework/controls/image_button.h"

namespace vr {

QMImageButton::Places layOutImageButton(uint32_t flags, uint32_t exStyle, Size client, Size image,
                                        Size label);

}  // namespace vr
