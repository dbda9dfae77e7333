// From the elements of a description to the profiles.
#pragma once

class CDeviceProfile;
class CElement;
class CNetworkCanOpenProfile;

// Reads an <ISO15745Profile> into the profile of its class. One of another class is passed over.
bool readProfile(const CElement& element, CDeviceProfile& device, CNetworkCanOpenProfile& network);
