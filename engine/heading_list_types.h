/* Additional kinds of lists for Srv_Iterate. They are like SRV_CHILDREN and SRV_HEADINGS, but contain the
   original text of each heading instead of its words in lowercase. */
#ifndef ENGINE_SRV_HEADINGS_H
#define ENGINE_SRV_HEADINGS_H

enum { SRV_WRITTEN_CHILDREN = 4104, SRV_WRITTEN_HEADINGS = 4105 };

#endif
