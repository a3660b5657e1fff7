#include "transforms/transforms.h"

Transforms::Transforms()
{
    variation_library = &variations_;
    transform_services = this;
}

Transforms::~Transforms()
{
    transform_services = &no_transforms;
    variation_library = nullptr;
}
