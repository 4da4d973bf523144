#include "DSP/Elements/ElementHost.h"

#include "qBBase/Util/PoolAllocator.h"

namespace DSP {

ElementHost::ElementHost() : m_poolAllocator(new Util::PoolAllocator("ElementHost PoolAllocator", 0)) {}

ElementHost::~ElementHost() = default;

}  // namespace DSP
