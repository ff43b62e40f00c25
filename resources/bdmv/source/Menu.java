import java.awt.Graphics;
import java.awt.Image;
import java.awt.MediaTracker;
import java.awt.Toolkit;
import java.io.BufferedReader;
import java.io.File;
import java.io.FileInputStream;
import java.io.IOException;
import java.io.InputStreamReader;
import java.util.ArrayList;
import java.util.List;

import javax.media.ControllerErrorEvent;
import javax.media.ControllerEvent;
import javax.media.ControllerListener;
import javax.media.EndOfMediaEvent;
import javax.media.Manager;
import javax.media.Player;
import javax.tv.xlet.Xlet;
import javax.tv.xlet.XletContext;

import org.bluray.media.PlaybackControl;
import org.bluray.media.PlaybackListener;
import org.bluray.media.PlaybackMarkEvent;
import org.bluray.media.PlaybackPlayItemEvent;
import org.bluray.net.BDLocator;
import org.bluray.ui.event.HRcEvent;
import org.davic.media.MediaLocator;
import org.dvb.event.EventManager;
import org.dvb.event.UserEvent;
import org.dvb.event.UserEventListener;
import org.dvb.event.UserEventRepository;
import org.dvb.ui.DVBAlphaComposite;
import org.dvb.ui.DVBColor;
import org.dvb.ui.DVBGraphics;
import org.dvb.ui.UnsupportedDrawingOperationException;
import org.havi.ui.HContainer;
import org.havi.ui.HScene;
import org.havi.ui.HSceneFactory;

// What the menus of all discs have in common: the background, the remote control, and films that come back to the menu.
// All films of a disc lie in one playlist, one after the other, each of them an item.
//
// Players have a Java of 2002, and let unsigned programs read the disc but do little else.
public abstract class Menu extends HContainer implements Xlet, UserEventListener, PlaybackListener, ControllerListener {
    protected static final int WIDTH = 1920;
    protected static final int HEIGHT = 1080;
    protected static final int TO_THE_END = Integer.MAX_VALUE;

    private static final File FILES = new File(System.getProperty("bluray.vfs.root"), "BDMV/AUXDATA");

    private HScene scene;
    private Image background;
    private Player player;
    private boolean isPlaying;
    private int end; // the item with which something else begins

    protected abstract void load() throws Exception;
    protected abstract void draw(Graphics g);
    protected abstract void press(int key);

    public void initXlet(XletContext context) {
        try {
            background = readPicture("Background");
            load();
        } catch (Exception e) {
            e.printStackTrace();
        }
        setBounds(0, 0, WIDTH, HEIGHT);
        scene = HSceneFactory.getInstance().getDefaultHScene();
        scene.add(this);
    }

    public void startXlet() {
        UserEventRepository keys = new UserEventRepository("menu");
        keys.addAllArrowKeys();
        keys.addKey(HRcEvent.VK_ENTER);
        EventManager.getInstance().addUserEventListener(this, keys);
        scene.setVisible(true);
        scene.repaint();
    }

    public void pauseXlet() {
    }

    public void destroyXlet(boolean unconditional) {
        EventManager.getInstance().removeUserEventListener(this);
        if (player != null)
            player.close(); // the film would go on behind the menu that the remote control asks for
        scene.dispose();
    }

    // The lines of a text file; none when there is no such file.
    protected static List readLines(String name) throws IOException {
        List lines = new ArrayList();
        File path = new File(FILES, name);
        if (!path.exists())
            return lines;
        BufferedReader file = new BufferedReader(new InputStreamReader(new FileInputStream(path), "UTF-8"));
        try {
            for (String line = file.readLine(); line != null; line = file.readLine())
                lines.add(line);
        } finally {
            file.close();
        }
        return lines;
    }

    protected static int numberAt(List lines, int index) {
        return Integer.parseInt((String) lines.get(index));
    }

    // Null when there is no such picture.
    protected Image readPicture(String name) throws InterruptedException {
        File path = new File(FILES, name + ".jpg");
        if (!path.exists())
            return null;
        Image picture = Toolkit.getDefaultToolkit().getImage(path.getPath());
        MediaTracker loading = new MediaTracker(this);
        loading.addImage(picture, 0);
        loading.waitForAll();
        return picture;
    }

    public void paint(Graphics g) {
        // Hiding the scene would leave its picture over the film: it is made transparent instead.
        compose(g, DVBAlphaComposite.Src);
        g.setColor(new DVBColor(0, 0, 0, 0));
        g.fillRect(0, 0, WIDTH, HEIGHT);
        if (isPlaying)
            return;
        compose(g, DVBAlphaComposite.SrcOver);
        if (background != null)
            g.drawImage(background, 0, 0, null);
        draw(g);
    }

    private static void compose(Graphics g, DVBAlphaComposite how) {
        try {
            ((DVBGraphics) g).setDVBComposite(how);
        } catch (UnsupportedDrawingOperationException e) {
            e.printStackTrace();
        }
    }

    public void userEventReceived(UserEvent event) {
        if (isPlaying || event.getType() != HRcEvent.KEY_PRESSED)
            return;
        press(event.getCode());
        scene.repaint();
    }

    protected void play(int firstItem, int endItem) {
        end = endItem;
        isPlaying = true;
        try {
            String item = String.valueOf(100000 + firstItem).substring(1);
            player = Manager.createPlayer(new MediaLocator(new BDLocator("bd://PLAYLIST:01000.ITEM:" + item)));
            player.addControllerListener(this);
            PlaybackControl control = (PlaybackControl) player.getControl("org.bluray.media.PlaybackControl");
            control.addPlaybackControlListener(this);
            player.start();
        } catch (Exception e) {
            e.printStackTrace();
            comeBack();
        }
    }

    private void comeBack() {
        isPlaying = false;
        scene.repaint();
    }

    public void playItemReached(PlaybackPlayItemEvent event) {
        if (event.getPlayItem() < end)
            return;
        end = TO_THE_END; // once is enough
        new Thread() { // the player waits for its listeners
            public void run() {
                player.stop();
                comeBack();
            }
        }.start();
    }

    public void controllerUpdate(ControllerEvent event) {
        if (event instanceof EndOfMediaEvent || event instanceof ControllerErrorEvent)
            comeBack();
    }

    public void markReached(PlaybackMarkEvent event) {
    }
}
