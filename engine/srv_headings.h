/* Further kinds for Srv_Iterate: the lists of SRV_CHILDREN and SRV_HEADINGS with the headings as they are
   written, in place of their words in lower case. */
#ifndef ENGINE_SRV_HEADINGS_H
#define ENGINE_SRV_HEADINGS_H

enum { SRV_WRITTEN_CHILDREN = 4104, SRV_WRITTEN_HEADINGS = 4105 };

#endif
