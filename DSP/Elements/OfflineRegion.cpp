#include "DSP/Elements/OfflineRegion.h"

#include "DSP/Elements/ElementImpl.h"

namespace DSP {

bool ElementImpl::ProcessOffline(OfflineSource&) {
  return false;
}

bool ElementImpl::ProcessOfflineRegion(OfflineSource&, const std::shared_ptr<Region>&, const String&,
                                       value_range<float>) {
  return false;
}

}  // namespace DSP
