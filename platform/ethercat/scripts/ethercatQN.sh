#!/bin/sh
# Starts and stops the driver of the simulated EtherCAT bus: the master can be requested while its file exists.
driver=/run/ethercat-driver
case $1 in
  start) touch $driver ;;
  stop) rm -f $driver ;;
  *) echo "usage: ethercatQN.sh start|stop" >&2; exit 2 ;;
esac
