/* Hosts written in C include the records as well, so they must compile as C. */
#include "plugin/PluginRecords.h"
