#include "output/formatting/objects/formatted_object.h"
