// The drive bus: what its nodes exchange with the images in the shared memory "ZFBUS4".
#pragma once

void powerOnDrives(); // once, before the first exchange
void findBusImages();
void exchangeBusImages();
void dropOutputs(); // as the IO nodes do when the bus stands
